/*
 * Turns a run into what an agent can read and see: a text with one entry for each node, and small
 * pictures of the latest results. The text is complete, while the previews are limited in number
 * and size to keep the answer small.
 */
import path from 'node:path'
import type { FlowRun, FlowRunNode } from '@pelmoria/contract'
import { resultPath } from '../cache/result-path'
import { imageDir } from '../graph-files/image-folder'
import type { Pixels } from '../pixels/pixels'
import { thumbnailOf } from '../service/results'
import { runPrice } from '../service/texts'
import { RESULT_TEXTS } from './texts'

const PREVIEWS_MAX = 6
const PREVIEW_SIDE = 640
const VIDEO_FILE = /\.(?:mp4|mov|webm)$/i

export interface RunReport {
  text: string
  /** JPEG files. */
  previews: Uint8Array[]
}

/** Describes a run to an agent: its nodes, the paths of their files and the latest pictures. */
export const reportRun = async (cwd: string, run: FlowRun, pixels: Pixels): Promise<RunReport> => {
  const lines = [RESULT_TEXTS.run(run)]
  for (const [id, node] of Object.entries(run.nodes)) lines.push(nodeLine(cwd, id, node))

  // Only files under results/ get a preview. Others, such as copies with a plain name, are still
  // listed with their node.
  const results = Object.values(run.nodes)
    .flatMap(({ files = [] }) => files)
    .filter((file) => file.startsWith('results/'))
  // With 8 results the last 6 are shown, and a line at the end says so.
  const shown = results.slice(-PREVIEWS_MAX)
  const previews: Uint8Array[] = []
  for (const file of shown) {
    const preview = await previewOf(cwd, file, pixels)
    // A video without a preview is mentioned only if its file is found. Otherwise it is skipped.
    if (preview) previews.push(preview)
    else if (VIDEO_FILE.test(file) && resultPath(cwd, file)) lines.push(RESULT_TEXTS.noPoster(file))
  }
  if (results.length > shown.length) lines.push(RESULT_TEXTS.lastOf(shown.length, results.length))
  return { text: lines.join('\n'), previews }
}

/**
 * A cost of exactly 0 is left out, so a free node reads "- words: done" and a paid one "- cup:
 * done $0.100".
 */
const nodeLine = (cwd: string, id: string, { state, costUsd, error, files = [] }: FlowRunNode): string =>
  [
    `- ${id}: ${state}${costUsd === 0 ? '' : ` ${runPrice(costUsd)}`}${error ? ` — ${error}` : ''}`,
    ...files.map((file) => `  ${path.join(imageDir(cwd), ...file.split('/'))}`),
  ].join('\n')

/**
 * Gives null when the file has no place on disk. Videos use their thumbnail, because the pixel
 * code gets only pictures here.
 */
const previewOf = async (cwd: string, file: string, pixels: Pixels): Promise<Uint8Array | null> => {
  const place = resultPath(cwd, file)
  if (!place) return null
  return VIDEO_FILE.test(file)
    ? thumbnailOf(cwd, file)
    : pixels.run('preview', { file: place, side: PREVIEW_SIDE })
}
