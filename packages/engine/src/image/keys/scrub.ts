import { cut } from '../../core'

const ERROR_MAX = 400
/** Secret keys of OpenAI, keys of Google, JSON Web Tokens. */
const KEY_SHAPES = /\b(sk-[\w-]{8,}|AIza[\w-]{20,}|eyJ[\w-]{7,}\.[\w-]{10,}\.[\w-]{10,})/g

/** The key, and both parts of one like "ID:SECRET", which providers also repeat alone. */
const secretsOf = (key: string): string[] => [key, ...(/^([^:]+):(.+)$/s.exec(key)?.slice(1) ?? [])]

/** An error text without the key, without anything that looks like one, and not too long. */
export const scrub = (text: string, key = ''): string => {
  const secrets = secretsOf(key).filter((secret) => secret !== '')
  const hidden = secrets.reduce((rest, secret) => rest.replaceAll(secret, '***'), text)
  // Cut at the end: a text that was cut inside a key would keep its beginning.
  return cut(hidden.replace(KEY_SHAPES, '***'), ERROR_MAX)
}
