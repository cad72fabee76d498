import { cut } from '../../core'

const ERROR_MAX = 400
/** Patterns of secret keys: OpenAI, Google and JSON Web Tokens. */
const KEY_SHAPES = /\b(sk-[\w-]{8,}|AIza[\w-]{20,}|eyJ[\w-]{7,}\.[\w-]{10,}\.[\w-]{10,})/g

/** The key, and both parts of a key like "ID:SECRET", since providers also quote one part alone. */
const secretsOf = (key: string): string[] => [key, ...(/^([^:]+):(.+)$/s.exec(key)?.slice(1) ?? [])]

/** Removes the key and anything that looks like a key from an error text, and shortens the text. */
export const scrub = (text: string, key = ''): string => {
  const secrets = secretsOf(key).filter((secret) => secret !== '')
  const hidden = secrets.reduce((rest, secret) => rest.replaceAll(secret, '***'), text)
  // Shorten last: cutting a key in half would hide it from the pattern.
  return cut(hidden.replace(KEY_SHAPES, '***'), ERROR_MAX)
}
