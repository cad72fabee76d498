"""Makes pictures with diffusion models: JSON requests on the input, one on each line, JSON messages on the output.

    worker.py --models FOLDER            loads the libraries, says "ready", and works until it is told to exit
    worker.py --models FOLDER --probe    says "ready" if the libraries load, and ends

It runs in isolated mode (-I). That hides this file's folder, so it must stay one file, and it ignores
PYTHONIOENCODING, so requests are read as UTF-8 bytes and messages are written in ASCII.
"""

import argparse
import base64
import gc
import io
import json
import os
import queue
import random
import sys
import threading

GIB = 2**30
# What a picture needs on a GPU beside the weights, when all of them stay there and when only a part does.
ROOM_BESIDE_ALL = 3 * GIB
ROOM_BESIDE_PART = 1 * GIB
SEEDS = 2**31
# How GPUs say it, and the processor on Windows and elsewhere.
OUT_OF_MEMORY = ("out of memory", "not enough memory", "can't allocate memory")

# Whatever a library prints goes to the error output, and never into the middle of a message.
messages = os.fdopen(os.dup(1), "wb")
os.dup2(2, 1)


def send(**message):
    try:
        messages.write(json.dumps(message).encode("ascii") + b"\n")
        messages.flush()
    except OSError:
        os._exit(0)  # The application is gone.


class Cancelled(Exception):
    pass


class BadRequest(Exception):
    pass


class Device:
    """Where models run: the GPU with the most memory, or the processor where no GPU works."""

    def __init__(self, torch):
        self.torch = torch
        self.kind, self.place, self.name, self.memory = "cpu", "cpu", "", 0
        if torch.cuda.is_available():
            gpus = [torch.cuda.get_device_properties(index) for index in range(torch.cuda.device_count())]
            index, gpu = max(enumerate(gpus), key=lambda one: one[1].total_memory)
            if self.works(f"cuda:{index}"):
                self.kind, self.place = "cuda", f"cuda:{index}"
                self.name, self.memory = gpu.name, gpu.total_memory
        elif torch.backends.mps.is_available() and self.works("mps"):
            self.kind = self.place = "mps"

    def works(self, place):
        """A driver may offer a GPU for which this build of the library has no code."""
        try:
            return float(self.torch.ones(2, device=place).sum()) == 2
        except Exception as error:
            print(f"{place} does not work: {error}", file=sys.stderr)
            return False

    def take(self, pipeline):
        """Moves a model to the device: whole, or as much at a time as a GPU can hold."""
        if self.kind == "cuda":
            sizes = [
                sum(weight.numel() * weight.element_size() for weight in part.parameters())
                for part in pipeline.components.values()
                if isinstance(part, self.torch.nn.Module)
            ]
            room, _ = self.torch.cuda.mem_get_info(self.place)
            if sum(sizes) + ROOM_BESIDE_ALL > room:
                if max(sizes) + ROOM_BESIDE_PART > room:
                    pipeline.enable_sequential_cpu_offload(device=self.place)
                else:
                    pipeline.enable_model_cpu_offload(device=self.place)
                return
        pipeline.to(self.place)

    def free(self):
        gc.collect()
        if self.kind == "cuda":
            self.torch.cuda.empty_cache()
        elif self.kind == "mps":
            self.torch.mps.empty_cache()


class Painter:
    """Keeps the model of the last job in memory."""

    def __init__(self, torch, load, models_root):
        self.torch = torch
        self.load = load
        self.models_root = os.path.realpath(models_root)
        self.device = Device(torch)
        self.model, self.pipeline = None, None

    def use(self, model):
        if model == self.model:
            return
        self.model, self.pipeline = None, None
        self.device.free()
        dtype = {"bf16": self.torch.bfloat16, "fp16": self.torch.float16}[model["dtype"]]
        if self.device.kind == "cpu" and dtype == self.torch.float16:
            dtype = self.torch.float32  # Processors lack half of what models do in this type.
        options = {"variant": model["variant"]} if "variant" in model else {}
        if model.get("no_safety_checker"):
            options.update(safety_checker=None, feature_extractor=None, requires_safety_checker=False)
        pipeline = self.load(
            model["dir"], torch_dtype=dtype, use_safetensors=True, local_files_only=True, **options
        )
        pipeline.set_progress_bar_config(disable=True)
        self.device.take(pipeline)
        self.model, self.pipeline = model, pipeline

    def paint(self, request, seed, on_step):
        """Gives one picture as the bytes of a PNG file."""

        def after_step(_pipeline, step, _timestep, tensors):
            on_step(min(step + 1, request["steps"]))  # Some schedulers take one more.
            return tensors

        result = self.pipeline(
            prompt=request["prompt"],
            width=request["width"],
            height=request["height"],
            num_inference_steps=request["steps"],
            guidance_scale=request["model"]["guidance"],
            # On the processor, so that a seed gives the same picture on every device.
            generator=self.torch.Generator("cpu").manual_seed(seed),
            callback_on_step_end=after_step,
            **request["model"].get("extra", {}),
        )
        png = io.BytesIO()
        result.images[0].save(png, format="PNG")
        return png.getvalue()

    def recover(self):
        """After a failure parts of the model may still lie on the GPU."""
        if self.pipeline:
            self.pipeline.maybe_free_model_hooks()
        self.device.free()

    def check(self, request):
        counts = [request.get(name) for name in ("width", "height", "steps", "n")]
        if not all(type(count) is int and count > 0 for count in counts):
            raise BadRequest("width, height, steps and n must be positive whole numbers")
        if type(request.get("seed")) is not int or not isinstance(request.get("prompt"), str):
            raise BadRequest("seed must be a whole number and prompt a text")
        folder = os.path.realpath(request["model"]["dir"])
        if os.path.commonpath([folder, self.models_root]) != self.models_root:
            raise BadRequest("the model lies outside the folder of models")


def run(painter, request, is_cancelled):
    """Does one job; gives its error, if there was one."""
    job = request["id"]
    doing = "bad_request"

    def go_on():
        if is_cancelled():
            raise Cancelled

    try:
        go_on()
        send(type="started", id=job)
        painter.check(request)
        doing = "load"
        painter.use(request["model"])
        doing = "internal"
        first_seed = request["seed"] or random.randrange(1, SEEDS)
        for image in range(request["n"]):

            def on_step(step):
                go_on()
                send(type="progress", id=job, image=image + 1, step=step, steps=request["steps"])

            go_on()
            png = painter.paint(request, (first_seed + image) % SEEDS, on_step)
            send(type="image", id=job, data=base64.b64encode(png).decode("ascii"))
    except Cancelled:
        return {"code": "cancelled", "message": ""}
    except Exception as error:
        message = f"{type(error).__name__}: {error}"
        is_memory = isinstance(error, MemoryError) or any(words in message for words in OUT_OF_MEMORY)
        return {"code": "oom" if is_memory else doing, "message": message}


def serve(painter):
    jobs = queue.SimpleQueue()
    cancelled = set()

    def read():
        try:
            for line in sys.stdin.buffer:
                request = json.loads(line.decode("utf-8"))
                if request["op"] == "generate":
                    jobs.put(request)
                elif request["op"] == "cancel":
                    cancelled.add(request["id"])
                else:
                    break
        finally:
            # Nobody waits for a job any more, and a step of a large model can last minutes.
            os._exit(0)

    threading.Thread(target=read, daemon=True).start()
    while True:
        request = jobs.get()
        error = run(painter, request, lambda: request["id"] in cancelled)
        if error:
            send(type="error", id=request["id"], **error)
            painter.recover()
        else:
            send(type="done", id=request["id"])


def main():
    parser = argparse.ArgumentParser()
    parser.add_argument("--models", required=True)
    parser.add_argument("--probe", action="store_true")
    options = parser.parse_args()

    try:
        import accelerate  # noqa: F401  The pipelines need it for large models.
        import torch
        import transformers  # noqa: F401
        from diffusers import DiffusionPipeline

        painter = Painter(torch, DiffusionPipeline.from_pretrained, options.models)
    except Exception as error:
        send(type="fatal", code="import", message=f"{type(error).__name__}: {error}")
        raise
    device = painter.device
    send(
        type="ready",
        device=device.kind,
        name=device.name,
        vram_gb=round(device.memory / GIB, 1),
        torch=torch.__version__,
    )
    if not options.probe:
        serve(painter)


if __name__ == "__main__":
    main()
