#include "mainwindow/preview/monitor_profile.h"

#include <xcb/xcb.h>

#include <QGuiApplication>
#include <cstdlib>
#include <memory>
#include <string>

namespace {

constexpr std::uint32_t largestProfile = 64 << 20;

template <class Reply>
auto owned(Reply* reply) {
  return std::unique_ptr<Reply, decltype(&std::free)>(reply, &std::free);
}

}  // namespace

CblIcmProfile readDisplayProfile(const QScreen* screen) {
  const auto* x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
  if (!x11 || !x11->connection()) return {};
  xcb_connection_t* server = x11->connection();
  const qsizetype index = QGuiApplication::screens().indexOf(screen);
  const std::string name = index > 0 ? "_ICC_PROFILE_" + std::to_string(index) : "_ICC_PROFILE";
  const auto atom =
      owned(xcb_intern_atom_reply(server, xcb_intern_atom(server, true, name.size(), name.c_str()), nullptr));
  if (!atom || atom->atom == XCB_ATOM_NONE) return {};

  const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(server)).data->root;
  const auto request = xcb_get_property(server, false, root, atom->atom, XCB_ATOM_ANY, 0, largestProfile / 4);
  const auto property = owned(xcb_get_property_reply(server, request, nullptr));
  if (!property) return {};
  const auto* bytes = static_cast<const std::byte*>(xcb_get_property_value(property.get()));
  const CblIcmProfile profile(std::vector(bytes, bytes + xcb_get_property_value_length(property.get())));
  const auto kind = readProfileKind(profile);
  return kind && kind->space == ProfileSpace::rgb ? profile : CblIcmProfile();
}
