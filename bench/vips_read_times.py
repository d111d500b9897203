#!/usr/bin/env python3
"""Times libvips reading a picture file into memory, to compare with reader_bench:  vips_read_times.py FILE..."""
import ctypes
import sys
import time

vips = ctypes.CDLL("libvips.so.42")
vips.vips_image_new_from_file.restype = ctypes.c_void_p
vips.vips_image_write_to_memory.restype = ctypes.c_void_p
vips.vips_init(b"bench")
vips.vips_cache_set_max(0)
SEQUENTIAL = 1


def milliseconds(path):
    start = time.perf_counter()
    image = ctypes.c_void_p(vips.vips_image_new_from_file(path.encode(), b"access", SEQUENTIAL, None))
    size = ctypes.c_size_t()
    memory = vips.vips_image_write_to_memory(image, ctypes.byref(size))
    elapsed = 1000 * (time.perf_counter() - start)
    vips.g_free(ctypes.c_void_p(memory))
    vips.g_object_unref(image)
    return elapsed


for path in sys.argv[1:]:
    print(f"{path}  {min(milliseconds(path) for _ in range(10)):.1f} ms")
