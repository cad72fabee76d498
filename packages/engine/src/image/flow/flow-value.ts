import { sha256 } from '../../core'

export interface TextValue {
  type: 'text'
  text: string
  hash: string
}

export interface MediaValue {
  type: 'image' | 'video' | 'audio'
  /** Absolute. */
  path: string
  mediaType: string
  /** SHA-256 of the file, in hexadecimal. */
  hash: string
}

/** A value that one node passes to another. Masks are pictures. */
export type FlowValue = TextValue | MediaValue

/** The values on each input port, in the order of the edges. */
export type NodeInputs = Record<string, FlowValue[]>

export const textValue = (text: string): TextValue => ({
  type: 'text',
  text,
  hash: sha256(`text:${text}`),
})
