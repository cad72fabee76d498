"""Stands in for the library of picture models: draws hills under a sun, from the prompt and the seed.

Words in the prompt make it fail ("oom", "broken") or take its time ("slow").
"""

import math
import os
import random
import struct
import time
import zlib
from types import SimpleNamespace


class Picture:
    def __init__(self, width, height, seed):
        self.size, self.dice = (width, height), random.Random(seed)

    def colour(self, least, most):
        return bytes(self.dice.randint(least, most) for _ in range(3))

    def ridge(self, top):
        waves = [(self.dice.uniform(0.5, 4), self.dice.uniform(0, 7), self.dice.uniform(0.02, 0.08)) for _ in "123"]
        width, height = self.size
        return [
            int(height * (top + sum(size * math.sin(much * x / width * 3 + at) for much, at, size in waves)))
            for x in range(width)
        ]

    def rows(self):
        width, height = self.size
        sky, sun, far, near = (self.colour(*range_) for range_ in [(150, 235), (240, 255), (90, 170), (30, 100)])
        hills, front = self.ridge(0.55), self.ridge(0.75)
        middle, level, radius = (self.dice.uniform(0.2, 0.8) * width, 0.25 * height, 0.1 * min(width, height))
        for y in range(height):
            half = math.sqrt(max(0, radius**2 - (y - level) ** 2))
            yield b"".join(
                near if y > front[x] else far if y > hills[x] else sun if abs(x - middle) < half else sky
                for x in range(width)
            )

    def save(self, file, format):
        assert format == "PNG"
        file.write(b"\x89PNG\r\n\x1a\n")
        pixels = zlib.compress(b"".join(b"\0" + row for row in self.rows()))
        header = struct.pack(">IIBBBBB", *self.size, 8, 2, 0, 0, 0)
        for kind, data in [(b"IHDR", header), (b"IDAT", pixels), (b"IEND", b"")]:
            file.write(struct.pack(">I", len(data)) + kind + data + struct.pack(">I", zlib.crc32(kind + data)))


class DiffusionPipeline:
    @classmethod
    def from_pretrained(cls, folder, torch_dtype, use_safetensors, local_files_only, variant=None, **without):
        if not os.path.isfile(os.path.join(folder, "model_index.json")):
            raise OSError(f"no file named model_index.json found in directory {folder}")
        print("Loading pipeline components...")
        return cls()

    def set_progress_bar_config(self, disable):
        pass

    def to(self, device):
        pass

    def maybe_free_model_hooks(self):
        pass

    def __call__(
        self,
        prompt,
        width,
        height,
        num_inference_steps,
        guidance_scale,
        generator,
        callback_on_step_end,
        max_sequence_length=512,
    ):
        for step in range(num_inference_steps):
            if "oom" in prompt:
                raise RuntimeError("CUDA out of memory. Tried to allocate 20.00 GiB")
            if "broken" in prompt:
                raise ValueError("broken")
            time.sleep(0.5 if "slow" in prompt else 0.02)
            callback_on_step_end(self, step, 1000 - step, {})
        return SimpleNamespace(images=[Picture(width, height, f"{prompt} {generator.seed}")])
