/**
 * Serialises values between page and process as JSON. JSON has no typed arrays, and no `undefined` in lists, so these
 * are wrapped in a marked record. The function is sent to the page as text and must not use anything outside itself.
 */
export function wireFormat(): {
  pack(value: unknown): string
  unpack(text: string): unknown
  /** The value ready for `JSON.stringify`: marked records replace what JSON does not have. */
  marked(value: unknown): unknown
} {
  const MARK = 'pelmoria:type'
  const arrays = new Map<string, (buffer: ArrayBuffer) => unknown>([
    ['ArrayBuffer', (buffer) => buffer],
    ['DataView', (buffer) => new DataView(buffer)],
    ['Int8Array', (buffer) => new Int8Array(buffer)],
    ['Uint8Array', (buffer) => new Uint8Array(buffer)],
    ['Uint8ClampedArray', (buffer) => new Uint8ClampedArray(buffer)],
    ['Int16Array', (buffer) => new Int16Array(buffer)],
    ['Uint16Array', (buffer) => new Uint16Array(buffer)],
    ['Int32Array', (buffer) => new Int32Array(buffer)],
    ['Uint32Array', (buffer) => new Uint32Array(buffer)],
    ['Float32Array', (buffer) => new Float32Array(buffer)],
    ['Float64Array', (buffer) => new Float64Array(buffer)],
  ])

  function toBase64(bytes: Uint8Array): string {
    let text = ''
    // In chunks, since a call takes a limited number of arguments. Spreading them is many times slower than `apply`.
    for (let at = 0; at < bytes.length; at += 0x8000) {
      text += Reflect.apply(String.fromCharCode, null, bytes.subarray(at, at + 0x8000))
    }
    return btoa(text)
  }

  function fromBase64(encoded: string): ArrayBuffer {
    const text = atob(encoded)
    const bytes = new Uint8Array(text.length)
    for (let at = 0; at < text.length; at++) bytes[at] = text.charCodeAt(at)
    return bytes.buffer
  }

  /** Returns the value itself when it needs no mark, so that most values are not copied. */
  function marked(value: unknown): unknown {
    if (typeof value !== 'object' || value === null) return value
    if (ArrayBuffer.isView(value)) {
      // A Node.js buffer is a Uint8Array with another class name.
      const type = value instanceof Uint8Array ? 'Uint8Array' : value.constructor.name
      return {
        [MARK]: type,
        data: toBase64(new Uint8Array(value.buffer, value.byteOffset, value.byteLength)),
      }
    }
    if (value instanceof ArrayBuffer) return { [MARK]: 'ArrayBuffer', data: toBase64(new Uint8Array(value)) }
    if (Array.isArray(value)) {
      let copy: unknown[] | undefined
      for (let index = 0; index < value.length; index++) {
        const item = value[index] === undefined ? { [MARK]: 'undefined' } : marked(value[index])
        if (item !== value[index]) {
          copy ??= [...value]
          copy[index] = item
        }
      }
      return copy ?? value
    }
    let copy: Record<string, unknown> | undefined
    for (const [key, item] of Object.entries(value)) {
      const sent = marked(item)
      if (sent === item) continue
      copy ??= { ...value }
      copy[key] = sent
    }
    return copy ?? value
  }

  function unmark(value: unknown): unknown {
    if (typeof value !== 'object' || value === null) return value
    const { [MARK]: type, data } = value as Record<string, unknown>
    if (type === 'undefined') return undefined
    const make = typeof data === 'string' ? arrays.get(String(type)) : undefined
    if (make) return make(fromBase64(String(data)))
    const fields = value as Record<string, unknown>
    for (const [key, item] of Object.entries(fields)) {
      const original = unmark(item)
      if (original !== item) fields[key] = original
    }
    return value
  }

  return {
    marked,
    pack: (value) => JSON.stringify(marked(value)),
    unpack: (text) => {
      const value: unknown = JSON.parse(text)
      return text.includes(MARK) ? unmark(value) : value
    },
  }
}
