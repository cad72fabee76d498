const LOOPBACK = ['127.0.0.1', 'localhost', '[::1]']

/** Whether the value is an origin in its normalised form, with https or on this machine. */
export const isAllowedOrigin = (value: string): boolean => {
  if (!URL.canParse(value)) return false
  const { origin, protocol, hostname } = new URL(value)
  return origin === value && (protocol === 'https:' || (protocol === 'http:' && LOOPBACK.includes(hostname)))
}

/** Turns a web origin and a path into a WebSocket address. */
export const socketUrl = (origin: string, path: string): string => origin.replace(/^http/, 'ws') + path
