const methods = {
  getItem(this: Record<string, string>, key: string) {
    return Object.hasOwn(this, key) ? this[key] : null
  },
  setItem(this: Record<string, string>, key: string, value: unknown) {
    this[key] = String(value)
  },
  removeItem(this: Record<string, string>, key: string) {
    delete this[key]
  },
  clear(this: Record<string, string>) {
    for (const key of Object.keys(this)) delete this[key]
  },
  key(this: Record<string, string>, index: number) {
    return Object.keys(this)[index] ?? null
  },
  get length() {
    return Object.keys(this).length
  },
}

/**
 * A page without an origin has no storage: accessing it throws, which often stops the page's script before it has drawn
 * anything. So each design gets an empty storage in memory.
 */
export const installMemoryStorage = () => {
  for (const name of ['localStorage', 'sessionStorage'])
    Object.defineProperty(window, name, { value: Object.create(methods) })
  Object.defineProperty(document, 'cookie', { value: '', writable: true })
}
