/** The multiplier of the rolling hash. All arithmetic wraps at 32 bits. */
const B = 1000003

export const hashOf = (text: string, length = text.length): number => {
  let hash = 0
  for (let at = 0; at < length; at++) hash = (Math.imul(hash, B) + text.charCodeAt(at)) | 0
  return hash
}

/** The weight of a window's first character. */
const topWeight = (len: number): number => {
  let weight = 1
  for (let at = 1; at < len; at++) weight = Math.imul(weight, B)
  return weight
}

/** Texts of one length, each with a value. One pass over another text finds all of them. */
export class Bucket<Value> {
  private readonly top: number
  /** One bit for each value of a hash's low 16 bits; it rejects almost every window before a lookup. */
  private readonly bits = new Uint8Array(8192)
  private readonly byHash = new Map<number, { form: string; value: Value }[]>()

  constructor(readonly len: number) {
    this.top = topWeight(len)
  }

  /** Returns the value that the form has now: a form that is known already keeps its first one. */
  add(form: string, value: Value): Value {
    const hash = hashOf(form)
    const entries = this.byHash.get(hash)
    const known = entries?.find((entry) => entry.form === form)
    if (known) return known.value
    if (entries) entries.push({ form, value })
    else this.byHash.set(hash, [{ form, value }])
    const byte = (hash & 0xffff) >>> 3
    this.bits[byte] = (this.bits[byte] ?? 0) | (1 << (hash & 7))
    return value
  }

  /** Reports each occurrence from left to right, until `visit` returns true. */
  scan(text: string, visit: (start: number, value: Value) => unknown): void {
    const { len, top, bits, byHash } = this
    const last = text.length - len
    if (last < 0) return
    let hash = hashOf(text, len)
    for (let at = 0; ; at++) {
      if ((bits[(hash & 0xffff) >>> 3] ?? 0) & (1 << (hash & 7))) {
        for (const { form, value } of byHash.get(hash) ?? []) {
          if (text.startsWith(form, at) && visit(at, value) === true) return
        }
      }
      if (at === last) return
      hash = (Math.imul(hash - Math.imul(text.charCodeAt(at), top), B) + text.charCodeAt(at + len)) | 0
    }
  }
}
