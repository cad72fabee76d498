// A transcript is a list of named fields. The length of each name and each value comes before it.
import { concat, fromUtf8, uint32, utf8 } from '../bytes'

export const withLength = (bytes: Uint8Array): Uint8Array => concat(uint32(bytes.length), bytes)

export const encodeFields = (fields: [name: string, value: Uint8Array][]): Uint8Array =>
  concat(...fields.flatMap(([name, value]) => [withLength(utf8(name)), withLength(value)]))

/** Reads the value whose length is at `offset`; also returns where it ends. */
export const readWithLength = (
  bytes: Uint8Array,
  offset: number,
): { value: Uint8Array; end: number } | undefined => {
  const start = offset + 4
  if (start > bytes.length) return undefined
  const end = start + new DataView(bytes.buffer, bytes.byteOffset).getUint32(offset)
  return end > bytes.length ? undefined : { value: bytes.subarray(start, end), end }
}

/** Undefined when a field is cut off or a name occurs twice. */
export const parseFields = (bytes: Uint8Array): Map<string, Uint8Array> | undefined => {
  const fields = new Map<string, Uint8Array>()
  for (let offset = 0; offset < bytes.length; ) {
    const name = readWithLength(bytes, offset)
    const field = name && readWithLength(bytes, name.end)
    if (!name || !field || fields.has(fromUtf8(name.value))) return undefined
    fields.set(fromUtf8(name.value), field.value)
    offset = field.end
  }
  return fields
}

export const readU64 = (bytes: Uint8Array | undefined): number | undefined => {
  if (bytes?.length !== 8) return undefined
  const value = Number(new DataView(bytes.buffer, bytes.byteOffset).getBigUint64(0))
  return Number.isSafeInteger(value) ? value : undefined
}
