/*
 * Tests the Blender node kinds in two ways. With the real program, small scenes are rendered and
 * the pixels, frames or error text are examined. Elsewhere a fake runner reads the job file, can
 * write a chosen `result.json` and reports a chosen ending, so that failures can be produced at
 * will. `runNode` carries both through the kind's `run` with a test context. The last tests cover
 * the hash of the scene files and the parameter check, which need no Blender.
 */
import {
  appendFileSync,
  mkdirSync,
  readFileSync,
  symlinkSync,
  truncateSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import path from 'node:path'
import type { FlowNode } from '@pelmoria/contract'
import { PNG } from 'pngjs'
import { describe, expect, test } from 'vitest'
import { shownColors } from '../../../../testing/clips'
import { testRun } from '../../../../testing/image-run-context'
import { tempFolder } from '../../../../testing/temp-db'
import { testWith } from '../../../../testing/test-with'
import { BlenderTool } from '../../blender/blender-tool'
import type { BlenderRunner } from '../../flow/media-runners'
import type { RunContext } from '../../flow/run-context'
import { BLENDER_NODE_KINDS } from './blender-kinds'
import { filesHash } from './scene-files'
import { BLENDER_COPY } from './texts'

type Kind = keyof typeof BLENDER_NODE_KINDS

const nodeOf = (kind: Kind, params: object): FlowNode => ({
  ...{ id: 'n', kind, where: 'local' },
  params: { ...params },
})

/**
 * `given` replaces parts of the test context, such as the runner, the folder or the signal. The
 * collected notes are returned too, so that a test can see the progress messages.
 */
const runNode = async (kind: Kind, params: object, given: Partial<RunContext>) => {
  const { context, notes } = testRun(nodeOf(kind, params), given)
  const { values } = await BLENDER_NODE_KINDS[kind].run(context)
  return { notes, files: values.map((value) => (value.type === 'text' ? '' : value.path)) }
}

/**
 * The odd sides test rounding: 161×91 has to come out as 160×90, both rounded down to even
 * numbers.
 */
const SMALL = { width: 161, height: 91, samples: 1 }

/** A pyramid, ten units wide. */
const PYRAMID = `v 0 0 0\nv 10 0 0\nv 10 0 -10\nv 0 0 -10\nv 5 10 -5\nf 1 2 5\nf 2 3 5\nf 3 4 5\nf 4 1 5\n`

/** A triangle. */
const GLTF = JSON.stringify({
  asset: { version: '2.0' },
  scenes: [{ nodes: [0] }],
  nodes: [{ mesh: 0 }],
  meshes: [{ primitives: [{ attributes: { POSITION: 0 } }] }],
  accessors: [{ bufferView: 0, componentType: 5126, count: 3, type: 'VEC3', min: [0, 0, 0], max: [1, 1, 0] }],
  bufferViews: [{ buffer: 0, byteLength: 36 }],
  buffers: [
    {
      byteLength: 36,
      uri: `data:application/octet-stream;base64,${Buffer.from(new Float32Array([0, 0, 0, 1, 0, 0, 0, 1, 0]).buffer).toString('base64')}`,
    },
  ],
})

describe('with the real Blender', () => {
  const blender = new BlenderTool().current()

  testWith('blender')(
    'a depth still is white where the scene is near and black where it is far',
    async () => {
      const cwd = tempFolder()
      writeFileSync(path.join(cwd, 'a.obj'), PYRAMID)
      writeFileSync(path.join(cwd, 'b.gltf'), GLTF)
      // If the folder of the run were on Python's import path, `import json` could load this file
      // in place of the standard module and the render would fail.
      writeFileSync(path.join(cwd, 'json.py'), 'raise Exception("taken from the folder")')
      // The default cube has sides of 2, so its radius is half the space diagonal, √3 ≈ 1.7. The
      // centre must already be at 50 although the script asks for no refresh after the move.
      // Afterwards the cube returns as a linked object and the exposure is raised, and the depth
      // picture still has to come out right.
      const script = `
bpy.ops.mesh.primitive_cube_add()
cube = bpy.context.object
cube.location.x = 50
centre, radius = W.bounds([cube])
assert (round(centre.x), round(radius, 1)) == (50, 1.7), "measured before it was moved"
assert [len(model) for model in W.models] == [1, 1]

# An object that is linked from another file is read-only.
file = bpy.app.tempdir + "cube.blend"
bpy.data.libraries.write(file, {cube})
bpy.data.objects.remove(cube)
with bpy.data.libraries.load(file, link=True) as (there, here):
    here.objects = there.objects
bpy.context.scene.collection.objects.link(here.objects[0])
bpy.context.scene.view_settings.exposure = 5`
      const params = { ...SMALL, template: 'still', models: ['a.obj', 'b.gltf'], pass: 'depth', script }
      const { files, notes } = await runNode('blender_image', params, { cwd, blender })
      // The undefined entry is the `note()` call without text that follows the render.
      expect(notes).toEqual(['Blender로 렌더하는 중 (1장)', undefined])
      const { width, height, data } = PNG.sync.read(readFileSync(files[0] ?? ''))
      expect([files.length, width, height]).toEqual([1, 160, 90])
      // Pixels take four bytes (RGBA), so (5, 85) in a picture 160 wide starts at byte (85 × 160 +
      // 5) × 4 = 54,420. Equal red, green and blue prove a grey.
      const greyAt = (x: number, y: number) => {
        const pixel = data.subarray((y * width + x) * 4)
        expect([pixel[1], pixel[2]]).toEqual([pixel[0], pixel[0]])
        return pixel[0] ?? 0
      }
      // Walks up the left edge, from the floor near the camera to parts further away, so the
      // values may stay equal or fall but not rise.
      const floor = [85, 60, 35, 10].map((y) => greyAt(5, y))
      expect(floor).toEqual([...floor].sort((a, b) => b - a))
      // Equal values would also pass the sorted comparison, so a clear fall is asked for as well.
      expect((floor[0] ?? 0) - (floor[3] ?? 0)).toBeGreaterThan(100)
    },
  )

  // This also covers Debian's Blender, which lacks the denoiser that Cycles uses by default.
  testWith('blender', 'ffmpeg')(
    'a clip has all its frames, however the scene would save its own',
    async () => {
      // Multiview can save a file per view under a name with a suffix, and the last setting drops
      // the file extension. Frames saved under the scene's own settings could therefore miss their
      // usual names.
      const script = `
scene = bpy.context.scene
scene.world = bpy.data.worlds.new("blue")
scene.world.color = (0, 0, 1)
scene.render.use_multiview = True
scene.render.use_file_extension = False`
      const params = { ...SMALL, engine: 'cycles', frames: 3, script }
      const { files } = await runNode('blender_video', params, { blender })
      expect(files.map(shownColors)).toEqual([[['blue', 3]]])
    },
  )

  testWith('blender')('an error of the script is told with its line', async () => {
    const failing = runNode('blender_image', { script: 'x = 1\nmissing(x)' }, { blender })
    await expect(failing).rejects.toThrow(
      `Blender 렌더에 실패했어요 · File "script.py", line 2, in <module> · missing(x) · NameError: name 'missing' is not defined`,
    )
  })
})

/** A fake Blender that exits at once after writing the result. */
const blenderThat = (
  ended: Partial<Awaited<ReturnType<BlenderRunner['run']>>>,
  make?: (out: string) => string[],
) => {
  const jobs: Record<string, unknown>[] = []
  const runner: BlenderRunner = {
    path: 'blender',
    renderScript: 'render.py',
    version: async () => '4.2.0',
    run: async (args) => {
      // The path of the job file is expected as the last argument.
      const job = JSON.parse(readFileSync(args.at(-1) ?? '', 'utf8'))
      jobs.push(job)
      // Without `make` no `result.json` exists, which is a different case from a file with an
      // empty list.
      if (make) writeFileSync(path.join(job.out, 'result.json'), JSON.stringify({ files: make(job.out) }))
      // `ended` comes last, so a test names just what differs from a successful run.
      return { code: 0, output: '', timedOut: false, ...ended }
    },
  }
  return { jobs, runner }
}

const png = (file: string): string => {
  writeFileSync(file, PNG.sync.write(new PNG({ width: 1, height: 1 })))
  return file
}

// Only the template is given, so the other values are the defaults that `writeJob` fills in.
// Undefined settings vanish in JSON, which is why `script` is not expected.
test('the job names every setting', async () => {
  const { jobs, runner } = blenderThat({}, (out) => [png(path.join(out, 'a.png'))])
  await runNode('blender_image', { template: 'orbit' }, { blender: runner })
  expect(jobs).toEqual([
    {
      ...{
        out: expect.any(String),
        kind: 'image',
        frames: 1,
        stills: [1],
        fps: 24,
        width: 1280,
        height: 720,
      },
      ...{ engine: 'eevee', samples: 16, pass: 'color', template: 'orbit', models: [] },
    },
  ])
})

// The `../a.png` files lie one level above `out`, so they are real pictures in the wrong place.
// `result.json` is in the right place but is no picture. The timeout text names 600 seconds, the
// default. In the crash the marker line and the blank line are dropped, and `a` is lost because
// the last three lines are kept.
test.each<[string, ReturnType<typeof blenderThat>, string]>([
  ['lists nothing', blenderThat({}, () => []), BLENDER_COPY.noOutput],
  ['writes nothing', blenderThat({}), BLENDER_COPY.noOutput],
  [
    'lists a file elsewhere',
    blenderThat({}, (out) => [png(path.join(out, '../a.png'))]),
    BLENDER_COPY.noOutput,
  ],
  [
    'lists a link',
    blenderThat({}, (out) => {
      // The link's own path is inside `out` and its target is a valid PNG, so it is refused only
      // if the entry itself is examined and not its target.
      symlinkSync(png(path.join(out, '../a.png')), path.join(out, 'a.png'))
      return [path.join(out, 'a.png')]
    }),
    BLENDER_COPY.noOutput,
  ],
  ['lists another type', blenderThat({}, (out) => [path.join(out, 'result.json')]), BLENDER_COPY.noOutput],
  ['runs out of time', blenderThat({ code: null, timedOut: true }), BLENDER_COPY.timeout(600)],
  [
    'crashes',
    blenderThat({ code: 11, output: 'a\n ^~~^ \nb\n\nc\nd\n' }),
    'Blender 렌더에 실패했어요 · b · c · d',
  ],
])('a Blender that %s fails the node', async (_, { runner }, message) => {
  await expect(runNode('blender_image', { template: 'still' }, { blender: runner })).rejects.toThrow(message)
})

test('a missing and a cancelled Blender are told apart', async () => {
  const { runner } = blenderThat({ code: null, timedOut: true })
  // The fake run reports a timeout as well, but the aborted signal has to win.
  const cancelled = { blender: runner, signal: AbortSignal.abort() }
  await expect(runNode('blender_video', { template: 'still' }, cancelled)).rejects.toThrow('cancelled')
  await expect(runNode('blender_video', { template: 'still' }, {})).rejects.toThrow('Blender가 없어요')
  // This version query never settles. If the wait for it ignored the signal, the run would hang
  // before Blender is started.
  const starting = { ...runner, version: () => new Promise<null>(() => {}) }
  const soon = { blender: starting, signal: AbortSignal.timeout(50) }
  await expect(runNode('blender_video', { template: 'still' }, soon)).rejects.toThrow('cancelled')
})

test('the files of a scene must be plain files of the folder, and each change of them is noticed', async () => {
  const cwd = tempFolder()
  const at = (name: string) => path.join(cwd, name)
  mkdirSync(at('models'))
  writeFileSync(at('models/a.obj'), PYRAMID)
  truncateSync(at('models/a.obj'), 3 * 1024 * 1024)
  symlinkSync(at('models'), at('linked'))
  writeFileSync(at('large.stl'), '')
  // One byte more than the 512 MB that are allowed.
  truncateSync(at('large.stl'), 512 * 1024 * 1024 + 1)
  const hashOf = (params: object) => filesHash(nodeOf('blender_image', params), cwd)

  const models = ['models/a.obj']
  const first = await hashOf({ models })
  expect([first, await hashOf({ models })]).toEqual([expect.stringMatching(/^[0-9a-f]{32}$/), first])
  // Changes the time alone; the content stays as it was, and the hash must still differ.
  utimesSync(at('models/a.obj'), 5, 5)
  const touched = await hashOf({ models })
  appendFileSync(at('models/a.obj'), 'v 0 0 0')
  // Sets the same time again, so the appended line is the difference that is left to notice.
  utimesSync(at('models/a.obj'), 5, 5)
  expect(new Set([first, touched, await hashOf({ models })]).size).toBe(3)

  for (const [file, why] of [
    ['../a.obj', '이 대화의 폴더 안에 있어야 해요'],
    ['linked/a.obj', '경로에 링크가 있어서 읽지 않았어요'],
    ['models', '파일이 아니에요'],
    ['large.stl', '너무 커요 (512MB까지)'],
  ] as const)
    await expect(hashOf({ models: [file] })).rejects.toThrow(`3D 파일 ${file}: ${why}`)
})

const NEEDS = 'give script (bpy Python), template (still | orbit | dolly) or scene (a .blend)'

// A null fault means accepted. `.BLEND` and `.PLY` show that the case of an extension does not
// matter. With no `frames` the count is 1, so still 2 is out of range; with 48 frames an empty
// list still fails.
test.each<[Kind, object, string | null]>([
  ['blender_image', { template: 'orbit', frames: 48, stills: [1, 13, 25, 37] }, null],
  ['blender_video', { scene: 'a.BLEND', models: ['a.glb', 'b.PLY'], timeout_s: 3600 }, null],
  [
    'blender_video',
    { template: 'orbit', stills: [1] },
    expect.stringMatching(/^unknown param "stills" .*timeout_s\)$/),
  ],
  ['blender_image', { script: ' ' }, 'script must be bpy Python (a non-empty string)'],
  ['blender_image', { script: 'x'.repeat(20_001) }, 'script is too long (≤ 20000 characters)'],
  ['blender_image', { template: 'spin' }, 'template must be one of still, orbit, dolly'],
  ['blender_image', { models: ['a.obj'] }, NEEDS],
  ['blender_image', { scene: 'a.obj' }, 'scene must be a .blend file in this folder'],
  [
    'blender_image',
    { template: 'still', models: ['a.exe'] },
    expect.stringMatching(/^models must be up to 8/),
  ],
  ['blender_image', { template: 'still', frames: '5' }, 'frames must be an integer 1–1000'],
  ['blender_image', { template: 'still', stills: [2] }, 'stills must be 1–16 frame numbers within 1–1'],
  [
    'blender_image',
    { template: 'still', frames: 48, stills: [] },
    'stills must be 1–16 frame numbers within 1–48',
  ],
])('%s with %j: %j', (kind, params, fault) => {
  // `toEqual` is needed because some rows hold a matcher in place of the fault text, which `toBe`
  // would compare by identity.
  expect(BLENDER_NODE_KINDS[kind].check(nodeOf(kind, params), [])).toEqual(fault)
})
