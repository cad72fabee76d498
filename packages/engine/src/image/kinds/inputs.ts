import { readFile } from 'node:fs/promises'
import type { MediaValue, NodeInputs } from '../flow/flow-value'
import type { MediaBytes } from '../flow/media-bytes'

/** What a run context holds of them. */
interface WithInputs {
  inputs: NodeInputs
}

/** The pictures that arrived on a port, in the order of the edges. */
export const imagesIn = ({ inputs }: WithInputs, port: string): MediaValue[] =>
  (inputs[port] ?? []).filter((value): value is MediaValue => value.type === 'image')

export const textIn = ({ inputs }: WithInputs, port: string): string[] =>
  (inputs[port] ?? []).flatMap((value) => (value.type === 'text' ? [value.text] : []))

export const readBytes = async ({ path, mediaType }: MediaValue): Promise<MediaBytes> => ({
  mediaType,
  data: await readFile(path),
})
