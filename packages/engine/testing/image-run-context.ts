// Runs a single node without a scheduler: with given input values and scripted models. Results are written to a
// temporary folder.
import { createHash } from 'node:crypto'
import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { FlowNode } from '@pelmoria/contract'
import type { MediaValue } from '../src/image/flow/flow-value'
import type { MediaBytes, MediaFile } from '../src/image/flow/media-bytes'
import type { RunContext } from '../src/image/flow/run-context'
import { directPixels } from '../src/image/pixels/direct-pixels'
import { tempFolder } from './temp-db'

interface TestRun {
  context: RunContext
  /** The notes that the node reported, in order. */
  notes: (string | undefined)[]
  /** Stores media as if an earlier node had produced it. */
  value(media: MediaBytes | MediaFile): MediaValue
}

/**
 * The error names the kind of model, so a node that calls one unexpectedly fails with a clear
 * reason. The function is async, so the call rejects instead of throwing directly.
 */
const unscripted = (what: string) => async (): Promise<never> => {
  throw new Error(`the test scripts no ${what}`)
}

/**
 * `node` only overrides single fields of a local `input` node, while each field of `given`
 * replaces a whole field of the context, including `node` itself.
 */
export const testRun = (node: Partial<FlowNode>, given: Partial<RunContext> = {}): TestRun => {
  const cwd = given.cwd ?? tempFolder()
  const notes: TestRun['notes'] = []
  let files = 0
  // Media comes either as a file to read or as bytes in memory. The hash covers only the content,
  // so equal bytes have equal hashes under different names.
  const store = (folder: string, file: string, media: MediaBytes | MediaFile): MediaValue => {
    const { mediaType } = media
    const data = 'path' in media ? readFileSync(media.path) : media.data
    mkdirSync(path.join(cwd, folder), { recursive: true })
    writeFileSync(path.join(cwd, folder, file), data)
    // `video/mp4` gives `video`. Whatever is neither video nor audio counts as an image.
    const [type] = mediaType.split('/')
    return {
      type: type === 'video' || type === 'audio' ? type : 'image',
      path: path.join(cwd, folder, file),
      mediaType,
      hash: createHash('sha256').update(data).digest('hex'),
    }
  }
  // `value` and `keep` share the counter, so names don't collide: a first `image/png` becomes
  // `results/1.png`, and an `audio/mpeg` after it `results/2.mpeg`.
  const value = (media: MediaBytes | MediaFile): MediaValue => {
    files += 1
    return store('results', `${files}.${media.mediaType.split('/')[1]}`, media)
  }
  return {
    notes,
    value,
    context: {
      node: { id: 'node', kind: 'input', params: {}, where: 'local', ...node },
      inputs: {},
      cwd,
      graphName: 'test',
      signal: new AbortController().signal,
      pixels: directPixels(),
      call: unscripted('image model'),
      video: unscripted('video model'),
      audio: unscripted('sound model'),
      keep: async (media) => media.map(value),
      // Saving under the same name again overwrites the file. Only `outputs` itself is created, so
      // a name with a new subfolder fails.
      save: async (file, media) => store('outputs', file, media),
      note: (text) => void notes.push(text),
      // Each call creates another folder with a random suffix. `cwd` must already exist.
      scratch: async () => mkdtempSync(path.join(cwd, 'scratch-')),
      ...given,
    },
  }
}
