// The heavy work of jobs between PCs, by name. It runs on worker threads, since a record can have 40 MB. Nothing here
// may import the engine's core, which would load the database module.
import { createHash } from 'node:crypto'
import { readFileSync, statSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { extensionOf, typeOfName } from '@pelmoria/contract'
import type { FlowValue } from '../flow/flow-value'
import type { MediaBytes, MediaFile } from '../flow/media-bytes'
import { sniffMedia } from '../media/media-types'
import { readAnswer } from './read-answer'
import { readRequest } from './read-request'
import { checkFits, openParts, type Seal, type SealedBox, sealParts } from './seal-parts'
import type { PcJobAddress, PcJobAnswer, PcJobRequest, WireMedia, WireText } from './wire-records'

interface Sealed {
  nonce: string
  parts: readonly Uint8Array[]
  /** The other PC's public key. */
  peer: string
}

const FILE_NAME_DIGITS = 24

const bytesIn = (files: readonly string[]): number =>
  files.reduce((sum, file) => sum + statSync(file).size, 0)

const wireMedia = ({ path: file, mediaType }: MediaFile): WireMedia => ({
  mediaType,
  data: readFileSync(file).toString('base64'),
})

const wireValue = (value: FlowValue): WireText | (WireMedia & { type: string }) =>
  value.type === 'text' ? { type: 'text', text: value.text } : { type: value.type, ...wireMedia(value) }

/** Writes a file that is named by its hash. */
const writeMedia = (dir: string, { mediaType, data }: MediaBytes): MediaFile => {
  const hash = createHash('sha256').update(data).digest('hex')
  const file = path.join(dir, `${hash.slice(0, FILE_NAME_DIGITS)}.${extensionOf(mediaType)}`)
  writeFileSync(file, data)
  return { mediaType, path: file }
}

export const WIRE_JOBS = {
  sealRequest(seal: Seal, { request, peer }: { request: PcJobRequest<FlowValue>; peer: string }): SealedBox {
    const values = Object.values(request.inputs).flat()
    checkFits(bytesIn(values.flatMap((value) => (value.type === 'text' ? [] : value.path))))
    const inputs = Object.entries(request.inputs).map(([port, list]) => [port, list.map(wireValue)])
    return sealParts(seal, { ...request, inputs: Object.fromEntries(inputs) }, peer)
  },

  /** Writes the request's files to `dir`. Undefined for an invalid request. */
  openRequest(
    seal: Seal,
    { nonce, parts, peer, want, dir }: Sealed & { want: PcJobAddress; dir: string },
  ): PcJobRequest<WireText | MediaFile> | undefined {
    const request = readRequest(openParts(seal, nonce, parts, peer), want)
    if (!request) return undefined
    const inputs = Object.entries(request.inputs).map(([port, list]) => [
      port,
      list.map((value) => ('data' in value ? writeMedia(dir, value) : value)),
    ])
    return { ...request, inputs: Object.fromEntries(inputs) }
  },

  /** Reads the files that the answer names. Files without known media are left out. */
  sealAnswer(seal: Seal, { answer, peer }: { answer: PcJobAnswer<string>; peer: string }): SealedBox {
    if (!answer.ok) return sealParts(seal, answer, peer)
    checkFits(bytesIn(answer.images))
    const images = answer.images.flatMap((file) => {
      const data = readFileSync(file)
      const mediaType = sniffMedia(data)
      return mediaType && mediaType === typeOfName(file) ? { mediaType, data: data.toString('base64') } : []
    })
    return sealParts(seal, { ...answer, images }, peer)
  },

  /** Undefined for an invalid answer. */
  openAnswer(
    seal: Seal,
    { nonce, parts, peer, job }: Sealed & { job: string },
  ): PcJobAnswer<MediaBytes> | undefined {
    return readAnswer(openParts(seal, nonce, parts, peer), job)
  },
}

type WireJobs = typeof WIRE_JOBS
export type WireJobName = keyof WireJobs

export type RunWireJob = <Name extends WireJobName>(
  name: Name,
  input: Parameters<WireJobs[Name]>[1],
) => Promise<ReturnType<WireJobs[Name]>>
