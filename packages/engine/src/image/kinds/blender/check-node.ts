/*
 * Checks the parameters of a Blender node without rendering and gives back the first fault as
 * text, or null. The output type matters for `stills` alone, which a video refuses as unknown. The
 * order of the tests counts, because the test of `stills` relies on a `frames` value that has
 * already been accepted.
 */
import type { FlowNode } from '@pelmoria/contract'
import { first, intIn, only, optEnum, optInt, str } from '../params'
import { MODEL_EXT, SCENE_EXT } from './scene-files'

const SCRIPT_MAX = 20_000
const MODELS_MAX = 8
const STILLS_MAX = 16
const TEMPLATES = ['still', 'orbit', 'dolly']
const ENGINES = ['eevee', 'workbench', 'cycles']
const PASSES = ['color', 'depth', 'normal']

const PARAMS = [
  ...['script', 'template', 'scene', 'models', 'frames', 'fps', 'width', 'height'],
  ...['engine', 'samples', 'pass', 'timeout_s'],
]

/**
 * An empty list passes, since `every` is true for it.
 */
const areModelFiles = (value: unknown): boolean =>
  Array.isArray(value) && value.length <= MODELS_MAX && value.every((file) => MODEL_EXT.test(str(file)))

export const checkBlenderNode = ({ params }: FlowNode, output: 'image' | 'video'): string | null => {
  const { script, template, scene, models, stills, frames = 1 } = params
  // Called after `frames` has been checked, so the upper limit is a whole number from 1 to 1000.
  // Text such as `'5'` is refused there, although `Number` would convert it here. With no `frames`
  // the limit is 1, and `stills: [2]` fails.
  const hasValidStills = () =>
    Array.isArray(stills) &&
    intIn(stills.length, 1, STILLS_MAX) &&
    stills.every((frame) => intIn(frame, 1, Number(frames)))
  return first(
    only(params, output === 'image' ? [...PARAMS, 'stills'] : PARAMS),
    () =>
      script === undefined || str(script).trim() ? null : 'script must be bpy Python (a non-empty string)',
    () => (str(script).length > SCRIPT_MAX ? `script is too long (≤ ${SCRIPT_MAX} characters)` : null),
    optEnum(params, 'template', TEMPLATES),
    () =>
      [script, template, scene].every((one) => one === undefined)
        ? 'give script (bpy Python), template (still | orbit | dolly) or scene (a .blend)'
        : null,
    () =>
      scene === undefined || SCENE_EXT.test(str(scene)) ? null : 'scene must be a .blend file in this folder',
    () =>
      models === undefined || areModelFiles(models)
        ? null
        : `models must be up to ${MODELS_MAX} paths of .glb .gltf .fbx .obj .stl .ply files in this folder`,
    optInt(params, 'frames', 1, 1000),
    optInt(params, 'fps', 1, 60),
    optInt(params, 'width', 64, 3840),
    optInt(params, 'height', 64, 3840),
    optEnum(params, 'engine', ENGINES),
    optInt(params, 'samples', 1, 1024),
    optEnum(params, 'pass', PASSES),
    optInt(params, 'timeout_s', 10, 3600),
    () =>
      stills === undefined || hasValidStills()
        ? null
        : `stills must be 1–16 frame numbers within 1–${String(frames)}`,
  )
}
