/*
 * Turns the files named in runs into entries for a list of results, with small previews.
 * `listResults` flattens the runs in the order given, keeps existing files below `results/`, and
 * asks `thumbnailOf` for each preview unless told not to.
 */
import { readFileSync, statSync } from 'node:fs'
import type { FlowRun, ResultEntry } from '@pelmoria/contract'
import { resultPath } from '../cache/result-path'

const RESULTS_SHOWN = 40
const THUMB_MAX_BYTES = 256 * 1024

/** The thumbnail that was stored beside a result. */
export const thumbnailOf = (cwd: string, file: string): Buffer | null => {
  // The extension is replaced, so `results/b.mp4` looks for `results/b.thumb.jpg`.
  const thumb = resultPath(cwd, file.replace(/\.[^.]+$/, '.thumb.jpg'))
  try {
    return thumb && statSync(thumb).size <= THUMB_MAX_BYTES ? readFileSync(thumb) : null
  } catch {
    return null // deleted in the meantime
  }
}

/** The first 40 existing results of these runs, without duplicates. */
export const listResults = (
  cwd: string,
  runs: readonly FlowRun[],
  withoutPreviews: boolean,
): ResultEntry[] => {
  const made = runs.flatMap((run) =>
    Object.entries(run.nodes).flatMap(([nodeId, { files = [] }]) =>
      files.map((file) => ({ file, nodeId, run })),
    ),
  )
  const seen = new Set<string>()
  const results: ResultEntry[] = []
  for (const { file, nodeId, run } of made) {
    // Counts kept entries only, so missing files and duplicates do not use up the 40 places.
    if (results.length === RESULTS_SHOWN) break
    if (!file.startsWith('results/') || seen.has(file)) continue
    // Marked before the existence check, so a missing file that several runs name is looked up
    // once.
    seen.add(file)
    if (!resultPath(cwd, file)) continue
    results.push({
      file,
      graph: run.graph,
      nodeId,
      runId: run.id,
      preview: withoutPreviews ? null : (thumbnailOf(cwd, file)?.toString('base64') ?? null),
      at: run.endedAt ?? run.startedAt,
    })
  }
  return results
}
