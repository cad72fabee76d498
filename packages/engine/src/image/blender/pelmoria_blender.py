"""Renders a scene to still pictures or a clip.

Blender runs this file for each render. The argument after "--" names the job, a JSON file. A failure is told on a line
that begins with "PELMORIA_ERROR: ", and ends Blender with code 3.
"""

import os
import sys

# Blender works in the person's folder, where any file could be named like a module that is imported below.
HERE = os.path.realpath(os.getcwd())
sys.path[:] = [entry for entry in sys.path if entry and os.path.realpath(entry) != HERE]

import json  # noqa: E402
import linecache  # noqa: E402
import math  # noqa: E402
import traceback  # noqa: E402
from types import SimpleNamespace  # noqa: E402

import bpy  # noqa: E402
from mathutils import Vector  # noqa: E402

SURFACES = {"MESH", "CURVE", "SURFACE", "META", "FONT"}
EEVEE = ["BLENDER_EEVEE_NEXT", "BLENDER_EEVEE"]
ENGINES = {"eevee": EEVEE, "workbench": ["BLENDER_WORKBENCH"], "cycles": ["CYCLES"]}
RAYS = (33, 19)


def fail(message):
    sys.stdout.flush()
    # Written as bytes, because the encoding of the text stream depends on the system.
    os.write(1, f"\nPELMORIA_ERROR: {message}\n".encode("utf-8", "replace"))
    os._exit(3)


def read_job():
    try:
        with open(sys.argv[sys.argv.index("--") + 1], encoding="utf-8") as file:
            return json.load(file)
    except Exception as error:
        fail(f"config: {error}")


# Helpers, which the node's own script gets too.


def corners(objects):
    """The corners of the objects' bounding boxes in the world."""
    bpy.context.view_layer.update()  # Objects that a script has just moved are still measured at their old places.
    return [
        obj.matrix_world @ Vector(corner) for obj in objects if obj.type in SURFACES for corner in obj.bound_box
    ]


def bounds(objects):
    """Centre and radius."""
    points = corners(objects)
    if not points:
        return Vector((0, 0, 0)), 1.0
    low, high = (Vector([pick(axis) for axis in zip(*points)]) for pick in (min, max))
    return (low + high) / 2, max((high - low).length / 2, 0.01)


def look_at(obj, point):
    obj.rotation_mode = "QUATERNION"
    obj.rotation_quaternion = (Vector(point) - obj.location).to_track_quat("-Z", "Y")


def add_object(name, data):
    obj = bpy.data.objects.new(name, data)
    bpy.context.scene.collection.objects.link(obj)
    return obj


def add_camera(name="Camera"):
    camera = add_object(name, bpy.data.cameras.new(name))
    bpy.context.scene.camera = camera
    return camera


def place_camera(camera, centre, offset, radius):
    camera.location = centre + Vector(offset)
    look_at(camera, centre)
    # The default clipping range would cut off very small and very large models.
    camera.data.clip_start = min(camera.data.clip_start, radius / 50)
    camera.data.clip_end = max(camera.data.clip_end, radius * 50)


def light_up(scene):
    if any(obj.type == "LIGHT" for obj in scene.objects):
        return
    sun = add_object("Sun", bpy.data.lights.new("Sun", "SUN"))
    sun.data.energy = 3.0
    sun.rotation_euler = [math.radians(angle) for angle in (50, 0, 30)]


# The scene.


def import_model(path):
    """Gives the objects that the file has added."""
    extension = os.path.splitext(path)[1].lower()
    kind = extension[1:]
    if extension in (".glb", ".gltf"):
        import numpy

        # Older versions of the importer use `numpy.bool`, which newer versions of numpy lack.
        if "bool" not in vars(numpy):
            numpy.bool = bool
        load = bpy.ops.import_scene.gltf
    elif extension == ".fbx":
        load = bpy.ops.import_scene.fbx
    elif extension in (".obj", ".stl", ".ply"):
        older = bpy.ops.import_scene if extension == ".obj" else bpy.ops.import_mesh
        newer = f"{kind}_import"
        load = getattr(bpy.ops.wm, newer) if newer in dir(bpy.ops.wm) else getattr(older, kind)
    else:
        fail(f"cannot import {extension}")
    before = set(bpy.data.objects)
    load(filepath=path)
    added = [obj for obj in bpy.data.objects if obj not in before]
    if not added:
        fail(f"{os.path.basename(path)} holds no model that Blender can read")  # Some importers only print that.
    return added


def meshes_in(scene):
    return [obj for obj in scene.objects if obj.type == "MESH"]


def apply_template(scene, template, frames):
    """Puts the models on a floor, lights them, and moves the camera."""
    if not meshes_in(scene):
        bpy.ops.mesh.primitive_cube_add(size=1.5, location=(-1.6, 0, 0.75))
        bpy.ops.mesh.primitive_uv_sphere_add(radius=0.8, location=(0.4, 0.6, 0.8))
        bpy.ops.mesh.primitive_cone_add(radius1=0.6, depth=1.6, location=(1.9, -0.4, 0.8))
    models = meshes_in(scene)
    centre, radius = bounds(models)
    floor = min(corner.z for corner in corners(models))
    bpy.ops.mesh.primitive_plane_add(size=12 * radius, location=(centre.x, centre.y, floor))
    light_up(scene)

    camera = scene.camera or add_camera()
    # Animation or constraints would move the camera away from the template's position.
    camera.animation_data_clear()
    camera.constraints.clear()
    camera.parent = None
    distance = 3.2 * radius
    for frame in range(1, frames + 1):
        t = (frame - 1) / max(1, frames - 1)
        if template == "orbit":
            angle = math.radians(-60 + 360 * t)
            offset = (math.cos(angle) * distance, math.sin(angle) * distance, 1.2 * radius)
        elif template == "dolly":
            reach = distance * (1.6 - 0.8 * t)
            offset = (0.6 * reach, -0.8 * reach, 0.9 * radius)
        else:
            offset = (0.6 * distance, -0.8 * distance, 1.1 * radius)
        place_camera(camera, centre, offset, radius)
        if frames > 1 and template != "still":
            camera.keyframe_insert("location", frame=frame)
            camera.keyframe_insert("rotation_quaternion", frame=frame)


def run_script(path, helper):
    with open(path, encoding="utf-8") as file:
        source = file.read()
    # Otherwise Python would quote lines of a "script.py" in the person's folder in an error.
    linecache.cache["script.py"] = (len(source), None, source.splitlines(True), "script.py")
    exec(compile(source, "script.py", "exec"), {"bpy": bpy, "W": helper, "__name__": "__main__"})


def set_up_scene(job, frames):
    if "scene" not in job:
        bpy.ops.wm.read_factory_settings(use_empty=True)
    scene = bpy.context.scene
    helper = SimpleNamespace(
        frames=int(job["frames"]),
        fps=int(job["fps"]),
        width=int(job["width"]),
        height=int(job["height"]),
        models=[],
        look_at=look_at,
        add_camera=add_camera,
        bounds=bounds,
    )
    for path in job["models"]:
        helper.models.append(import_model(path))
    set_frames(scene, job["fps"], frames)
    if "template" in job:
        apply_template(scene, job["template"], frames)
    if "script" in job:
        run_script(job["script"], helper)


def set_frames(scene, fps, frames):
    scene.render.fps = fps
    scene.render.fps_base = 1
    scene.frame_start, scene.frame_end, scene.frame_step = 1, frames, 1


# The render.


def set_up_render(scene, job, frames):
    if not scene.camera:
        scene.camera = next((obj for obj in scene.objects if obj.type == "CAMERA"), None)
    if not scene.camera:
        centre, radius = bounds(scene.objects)
        place_camera(add_camera(), centre, (2.0 * radius, -2.6 * radius, 1.4 * radius), radius)
    if not scene.world:
        scene.world = bpy.data.worlds.new("World")
    if job["pass"] == "color":
        light_up(scene)

    render = scene.render
    render.resolution_x = job["width"] // 2 * 2
    render.resolution_y = job["height"] // 2 * 2
    render.resolution_percentage = 100
    render.use_border = False
    render.film_transparent = False
    render.use_multiview = False  # would write two files
    render.use_file_extension = True
    set_frames(scene, job["fps"], frames)
    set_engine(scene, job)
    if job["pass"] != "color":
        show_pass(scene, job["pass"])


def set_engine(scene, job):
    data_pass = job["pass"] != "color" and job["engine"] == "workbench"
    names = EEVEE if data_pass else ENGINES[job["engine"]]
    for name in names:
        try:
            scene.render.engine = name
            break
        except TypeError:
            if name == names[-1]:
                raise
    if scene.render.engine == "CYCLES":
        scene.cycles.samples = job["samples"]
        scene.cycles.device = "CPU"
    elif scene.render.engine in EEVEE:
        try:
            scene.eevee.taa_render_samples = job["samples"]
        except Exception:
            pass  # This Blender's own number does as well.


def depths_in_view(scene):
    """The nearest and the farthest visible depth. A floor that runs to the horizon would squash all the rest."""
    scene.frame_set(scene.frame_start)
    depsgraph = bpy.context.evaluated_depsgraph_get()
    camera = scene.camera.evaluated_get(depsgraph)
    origin = camera.matrix_world.translation
    forward = (camera.matrix_world.to_quaternion() @ Vector((0, 0, -1))).normalized()
    frame = [camera.matrix_world @ corner for corner in camera.data.view_frame(scene=scene)]
    _, bottom_right, bottom_left, top_left = frame
    depths = []
    for i in range(RAYS[0]):
        for j in range(RAYS[1]):
            point = bottom_left + (bottom_right - bottom_left) * (i / (RAYS[0] - 1))
            point += (top_left - bottom_left) * (j / (RAYS[1] - 1))
            if camera.data.type == "ORTHO":
                # Rays start on the camera's plane, because an orthographic camera also shows what lies before the
                # frame.
                start, direction = point - forward * (point - origin).dot(forward), forward
            else:
                start, direction = origin, (point - origin).normalized()
            hit, place, *_ = scene.ray_cast(depsgraph, start, direction)
            depth = (place - origin).dot(forward)
            if hit and depth > 0:
                depths.append(depth)
    near = max(min(depths, default=1.0), 0.001)
    return near, max(max(depths, default=10.0), near + 0.01)


def pass_material(scene, name):
    """Glows in a colour that stands for the depth or the direction of the surface."""
    material = bpy.data.materials.new("pelmoria_pass")
    material.use_nodes = True
    nodes, links = material.node_tree.nodes, material.node_tree.links
    nodes.clear()
    output, glow = nodes.new("ShaderNodeOutputMaterial"), nodes.new("ShaderNodeEmission")
    links.new(glow.outputs[0], output.inputs["Surface"])
    if name == "depth":
        view, value = nodes.new("ShaderNodeCameraData"), nodes.new("ShaderNodeMapRange")
        value.clamp = True
        for i, limit in enumerate((*depths_in_view(scene), 1.0, 0.0)):
            value.inputs[i + 1].default_value = limit
        links.new(view.outputs[1], value.inputs[0])
    else:
        surface, turned = nodes.new("ShaderNodeNewGeometry"), nodes.new("ShaderNodeVectorTransform")
        turned.vector_type, turned.convert_from, turned.convert_to = "NORMAL", "WORLD", "CAMERA"
        value = nodes.new("ShaderNodeVectorMath")
        value.operation = "MULTIPLY_ADD"
        value.inputs[1].default_value = (0.5, 0.5, -0.5)
        value.inputs[2].default_value = (0.5, 0.5, 0.5)
        links.new(surface.outputs["Normal"], turned.inputs[0])
        links.new(turned.outputs[0], value.inputs[0])
    links.new(value.outputs[0], glow.inputs["Color"])
    return material


def make_local():
    """What another file brings cannot be changed before. Owners come first: a block keeps a linked owner's copy."""
    for blocks in (bpy.data.collections, bpy.data.objects, [obj.data for obj in bpy.data.objects]):
        for block in list(blocks):
            if block and block.library:
                block.make_local()


def turn_off_effects(scene):
    """They would change the data in the pixels."""
    settings = [(scene.render, name) for name in ("use_compositing", "use_sequencer", "use_motion_blur", "use_stamp")]
    settings += [(scene.eevee, name) for name in ("use_bloom", "use_motion_blur")]
    settings += [(camera.dof, "use_dof") for camera in bpy.data.cameras]
    for owner, name in settings:
        if hasattr(owner, name):  # Blender's versions differ.
            setattr(owner, name, False)


def show_pass(scene, name):
    make_local()
    turn_off_effects(scene)
    material = pass_material(scene, name)
    for layer in scene.view_layers:
        layer.material_override = material
    # Eevee ignores the material override. Instanced collections have objects outside the scene.
    for obj in bpy.data.objects:
        if obj.type not in SURFACES:
            continue
        if not obj.material_slots:
            obj.data.materials.append(material)
        for slot in obj.material_slots:
            slot.material = material

    scene.world = bpy.data.worlds.new("pelmoria_pass")
    scene.world.use_nodes = True
    scene.world.node_tree.nodes.clear()  # black
    view = scene.view_settings
    view.exposure, view.gamma, view.use_curve_mapping = 0, 1, False
    try:
        view.view_transform = "Raw"
    except TypeError:
        view.view_transform = "Standard"
    try:
        view.look = "None"
    except TypeError:
        pass  # It has no looks.


def set_format(scene, media, file_format):
    settings = scene.render.image_settings
    if hasattr(settings, "media_type"):
        settings.media_type = media
    settings.file_format = file_format
    return settings


def render(scene, **options):
    try:
        bpy.ops.render.render(**options)
    except RuntimeError as error:
        # Some builds of Blender come without the denoiser.
        if scene.render.engine != "CYCLES" or "denois" not in str(error).lower():
            raise
        scene.cycles.use_denoising = False
        bpy.ops.render.render(**options)


def render_stills(scene, job):
    set_format(scene, "IMAGE", "PNG").color_mode = "RGB"
    files = [os.path.join(job["out"], f"frame-{i}.png") for i in range(len(job["stills"]))]
    for frame, file in zip(job["stills"], files):
        scene.frame_set(frame)
        scene.render.filepath = file
        render(scene, write_still=True)
    return files


def render_clip(scene, job):
    set_format(scene, "VIDEO", "FFMPEG")
    movie = scene.render.ffmpeg
    movie.format, movie.codec, movie.audio_codec = "MPEG4", "H264", "NONE"
    movie.constant_rate_factor = "HIGH"
    scene.render.filepath = os.path.join(job["out"], "clip-")
    render(scene, animation=True)
    return [
        os.path.join(job["out"], name)
        for name in sorted(os.listdir(job["out"]))
        if name.startswith("clip-") and name.lower().endswith((".mp4", ".mkv", ".mov"))
    ]


def main():
    job = read_job()
    frames = max(1, job["frames"])
    try:
        set_up_scene(job, frames)
        scene = bpy.context.scene  # The node's script may have chosen another.
        set_up_render(scene, job, frames)
        files = render_stills(scene, job) if job["kind"] == "image" else render_clip(scene, job)
        result = {"files": files, "engine": scene.render.engine, "version": bpy.app.version_string}
        with open(os.path.join(job["out"], "result.json"), "w", encoding="utf-8") as file:
            json.dump(result, file)
    except Exception:
        fail(traceback.format_exc()[-1500:])
    sys.stdout.flush()


main()
