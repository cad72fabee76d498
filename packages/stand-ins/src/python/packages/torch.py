"""Stands in for the library that computes: a machine without a GPU."""

from types import SimpleNamespace

__version__ = "2.14.1+stand.in"
bfloat16, float16, float32 = "bfloat16", "float16", "float32"
cuda = SimpleNamespace(is_available=lambda: False)
backends = SimpleNamespace(mps=SimpleNamespace(is_available=lambda: False))


class Generator:
    def __init__(self, device):
        self.device = device

    def manual_seed(self, seed):
        self.seed = seed
        return self
