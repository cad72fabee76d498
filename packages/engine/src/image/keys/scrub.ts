import { cut } from '../../core'

const ERROR_MAX = 400
/** Secret keys of OpenAI, keys of Google, JSON Web Tokens. */
const KEY_SHAPES = /\b(sk-[\w-]{8,}|AIza[\w-]{20,}|eyJ[\w-]{7,}\.[\w-]{10,}\.[\w-]{10,})/g

/** An error text without the key, without anything that looks like one, and not too long. */
export const scrub = (text: string, key?: string): string =>
  // The key goes first: a text that was cut inside it would keep its beginning.
  cut((key ? text.replaceAll(key, '***') : text).replace(KEY_SHAPES, '***'), ERROR_MAX)
