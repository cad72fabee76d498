const LOOPBACK = ['127.0.0.1', 'localhost', '[::1]']

/** A bare origin in its one written form, over https or on this machine. */
export const isAllowedOrigin = (value: string): boolean => {
  if (!URL.canParse(value)) return false
  const { origin, protocol, hostname } = new URL(value)
  return origin === value && (protocol === 'https:' || (protocol === 'http:' && LOOPBACK.includes(hostname)))
}

/** The WebSocket address of a path at a web origin. */
export const socketUrl = (origin: string, path: string): string => origin.replace(/^http/, 'ws') + path
