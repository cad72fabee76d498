/*
 * Renders one node with Blender in a scratch folder. `writeJob` puts the settings into
 * `config.json` and the node's own code into `script.py`; the rendered files are then expected in
 * `out`, listed in `result.json`. `render` sorts out how the process ended, and
 * `readRenderedFiles` checks the list before the files are kept. Failures are thrown, so a list
 * with one unfit file gives no pictures at all.
 */
import { mkdir, writeFile } from 'node:fs/promises'
import path from 'node:path'
import { type FlowNode, fields, texts } from '@pelmoria/contract'
import { bounded, cut, entryStatus, isWithin, readJson } from '../../../core'
import { blenderArgs } from '../../blender/blender-args'
import { blenderEnv } from '../../blender/blender-env'
import type { MediaFile } from '../../flow/media-bytes'
import type { NodeResult, RunContext } from '../../flow/run-context'
import { kindOf, sniffMedia } from '../../media/media-types'
import { firstBytes } from '../../media/media-value'
import { numOr, str } from '../params'
import { sceneFiles } from './scene-files'
import { BLENDER_COPY } from './texts'

type Output = 'image' | 'video'

/** Renders the node's scene with the installed Blender. */
export const render = async (context: RunContext, output: Output): Promise<NodeResult> => {
  const { blender, node, cwd, signal, note } = context
  if (!blender) throw new Error(BLENDER_COPY.missing)
  const folder = await context.scratch()
  const { config, job } = await writeJob(folder, node, cwd, output)
  const seconds = numOr(node.params.timeout_s, 600)
  note(
    output === 'image'
      ? BLENDER_COPY.renderingStills(job.stills.length)
      : BLENDER_COPY.renderingClip(job.frames),
  )
  // The limit is given in seconds and passed in milliseconds, so the default 600 becomes 600,000.
  const {
    code,
    output: log,
    timedOut,
  } = await blender.run(
    blenderArgs({
      wrapper: blender.renderScript,
      config,
      scene: job.scene,
      // The first start of Blender can take half a minute. A stopped run does not wait for it.
      version: await bounded(blender.version(), { signal }).catch(() => null),
    }),
    { cwd, env: blenderEnv(process.env), signal, timeout: seconds * 1000 },
  )
  note()
  // Cancelling is tested first, because a stopped run may also report a timeout or a failing exit
  // code.
  if (signal.aborted) throw new Error('cancelled')
  if (timedOut) throw new Error(BLENDER_COPY.timeout(seconds))
  // The `s` flag lets the match run over line ends, so the whole text after the marker is taken. A
  // marker counts as a failure even with exit code 0.
  const report = /PELMORIA_ERROR: (.*)/s.exec(log)?.[1]
  if (code !== 0 || report !== undefined) throw new Error(BLENDER_COPY.failed(tailOf(report ?? log)))
  return { values: await context.keep(await readRenderedFiles(job.out, output)), costUsd: 0 }
}

/** Writes the input file of the render script. */
const writeJob = async (folder: string, node: FlowNode, cwd: string, output: Output) => {
  const { params } = node
  const script = path.join(folder, 'script.py')
  const hasScript = str(params.script).trim() !== ''
  // Undefined entries disappear in the JSON. A clip without `frames` gets 48, which at the default
  // 24 per second lasts two seconds.
  const job = {
    out: path.join(folder, 'out'),
    kind: output,
    frames: numOr(params.frames, output === 'image' ? 1 : 48),
    stills: Array.isArray(params.stills) ? params.stills : [1],
    fps: numOr(params.fps, 24),
    width: numOr(params.width, 1280),
    height: numOr(params.height, 720),
    engine: str(params.engine) || 'eevee',
    samples: numOr(params.samples, 16),
    pass: str(params.pass) || 'color',
    template: str(params.template) || undefined,
    script: hasScript ? script : undefined,
    ...sceneFiles(node, cwd),
  }
  if (hasScript) await writeFile(script, str(params.script))
  await mkdir(job.out)
  const config = path.join(folder, 'config.json')
  await writeFile(config, JSON.stringify(job))
  return { config, job }
}

/** The last lines of an error, without Python's marker lines. */
const tailOf = (report: string): string => {
  const lines = report.split(/\r?\n/).map((line) => line.trim())
  // The lines `a`, `^~~^`, `b`, an empty one, `c` and `d` become `b · c · d`.
  return cut(
    lines
      .filter((line) => /[^~^\s]/.test(line))
      .slice(-3)
      .join(' · '),
    400,
  )
}

/** Reads the list of rendered files. It is checked, because the node's own script may have written it. */
const readRenderedFiles = async (out: string, output: Output): Promise<MediaFile[]> => {
  const made: MediaFile[] = []
  for (const file of texts(fields(readJson(path.join(out, 'result.json'))).files)) {
    // The path must lie in `out` and be a plain file before its bytes are read.
    const isOurs = isWithin(out, file) && entryStatus(file)?.isFile()
    const mediaType = isOurs ? sniffMedia(firstBytes(file)) : null
    // The type comes from the first bytes, not from the file name, and has to match the node's
    // output.
    if (!mediaType || kindOf(mediaType) !== output) throw new Error(BLENDER_COPY.noOutput)
    made.push({ mediaType, path: file })
  }
  // Also reached when `result.json` is missing, not just when its list is empty.
  if (made.length === 0) throw new Error(BLENDER_COPY.noOutput)
  return made
}
