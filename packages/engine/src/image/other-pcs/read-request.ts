/*
 * Turns a decrypted, untyped record into a request that the rest of the code can rely on. The
 * version and address are checked first, then the node, and only then are the inputs decoded,
 * which is the expensive step. One bad value refuses the whole request.
 */
import { isRecord } from '@pelmoria/contract'
import type { MediaBytes } from '../flow/media-bytes'
import { kindOf } from '../media/media-types'
import { wireImage } from './wire-image'
import type { PcJobAddress, PcJobRequest, WireText } from './wire-records'

const TEXT_MAX = 32_000
export const MEDIA_MAX = 16

type Input = WireText | MediaBytes

/** A request with decoded media. Undefined if any part of it is invalid. */
export const readRequest = (value: unknown, want: PcJobAddress): PcJobRequest<Input> | undefined => {
  if (!isRecord(value) || value.v !== 1) return undefined
  // All three must match, so a record made for another job, or for the opposite direction, is
  // refused even if it could be decrypted.
  if (value.job !== want.job || value.from !== want.from || value.to !== want.to) return undefined
  const { node, force, graph, by, estimateUsd } = value
  // A request without inputs passes, since an empty object is truthy.
  const inputs = isNode(node) && readInputs(value.inputs)
  if (!inputs) return undefined
  if (typeof force !== 'boolean' || typeof graph !== 'string') return undefined
  if ((by !== 'person' && by !== 'ai') || typeof estimateUsd !== 'number') return undefined
  return { v: 1, ...want, node, inputs, force, graph, by, estimateUsd }
}

const isNode = (value: unknown): value is PcJobRequest<Input>['node'] =>
  isRecord(value) &&
  typeof value.id === 'string' &&
  typeof value.kind === 'string' &&
  (value.params === undefined || isRecord(value.params)) &&
  (value.model === undefined || typeof value.model === 'string')

const readInputs = (value: unknown): PcJobRequest<Input>['inputs'] | undefined => {
  if (!isRecord(value)) return undefined
  const ports: [string, Input[]][] = []
  let media = 0
  for (const [port, list] of Object.entries(value)) {
    if (!Array.isArray(list)) return undefined
    const values: Input[] = []
    for (const item of list) {
      // Texts do not touch the counter. It runs across all ports, and the 17th file finds it at
      // 16, so it is refused before its base64 is decoded.
      const read = readText(item) ?? (media++ < MEDIA_MAX ? readMedia(item) : undefined)
      if (!read) return undefined
      values.push(read)
    }
    ports.push([port, values])
  }
  return Object.fromEntries(ports)
}

const readText = (value: unknown): WireText | undefined =>
  isRecord(value) && value.type === 'text' && typeof value.text === 'string' && value.text.length <= TEXT_MAX
    ? { type: 'text', text: value.text }
    : undefined

const readMedia = (value: unknown): MediaBytes | undefined => {
  const media = wireImage(value)
  // The declared type must fit too: PNG bytes marked `video` are refused.
  return media && isRecord(value) && value.type === kindOf(media.mediaType) ? media : undefined
}
