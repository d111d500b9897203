// Qt isn't built for the thread check, which therefore misses the locks within it and takes what one thread
// hands to another through Qt for a race. The two ways that the program hands things over are told here. They
// stand before Qt's own, because the linker takes the program's functions first.
#ifdef __SANITIZE_THREAD__

#include <dlfcn.h>
#include <sanitizer/tsan_interface.h>

#include <QMetaObject>
#include <QThreadPool>

namespace {

template <class Function>
Function* nextNamed(const char* name) {
  return reinterpret_cast<Function*>(dlsym(RTLD_NEXT, name));
}

/// A call on its way to another thread.
class PostedCall : public QtPrivate::QSlotObjectBase {
 public:
  explicit PostedCall(QSlotObjectBase* call) : QSlotObjectBase(&PostedCall::act), call_(call) {
    __tsan_release(this);
  }

 private:
  static void act(int what, QSlotObjectBase* posted, QObject* receiver, void** arguments, bool*) {
    __tsan_acquire(posted);
    auto* own = static_cast<PostedCall*>(posted);
    if (what == Call) own->call_->call(receiver, arguments);
    __tsan_release(posted);
    if (what != Destroy) return;
    own->call_->destroyIfLastRef();
    delete own;
  }

  QSlotObjectBase* call_;
};

}  // namespace

void QThreadPool::start(std::function<void()> work, int priority) {
  static const auto next =
      nextNamed<void(QThreadPool*, std::function<void()>, int)>("_ZN11QThreadPool5startESt8functionIFvvEEi");
  auto* handedOver = new std::function<void()>(std::move(work));
  __tsan_release(handedOver);
  next(
      this,
      [handedOver] {
        __tsan_acquire(handedOver);
        (*handedOver)();
        delete handedOver;
      },
      priority);
}

bool QMetaObject::invokeMethodImpl(QObject* object, QtPrivate::QSlotObjectBase* slot, Qt::ConnectionType type,
                                   void* result) {
  static const auto next = nextNamed<bool(QObject*, QtPrivate::QSlotObjectBase*, Qt::ConnectionType, void*)>(
      "_ZN11QMetaObject16invokeMethodImplEP7QObjectPN9QtPrivate15QSlotObjectBaseEN2Qt14ConnectionTypeEPv");
  return next(object, new PostedCall(slot), type, result);
}

#endif
