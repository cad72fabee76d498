/*
 * Checks the two values needed to call the OCR service, the URL and the secret, and returns them
 * in normalized form. Both throw a text from `CLOVA_COPY` on bad input.
 */
import { CLOVA_GATEWAY_DOMAIN, CLOVA_PATH_END } from '@pelmoria/contract'
import { bareKey } from '../core'
import { CLOVA_COPY } from './texts'

const URL_MAX = 500
const SECRET = /^[!-~]{1,200}$/

export interface ClovaKey {
  invokeUrl: string
  secret: string
}

/** Checks and normalizes the URL. Photos and the secret are sent to it, so it must be the vendor's own. */
export const checkInvokeUrl = (value: unknown): string => {
  const url = typeof value === 'string' && value.length <= URL_MAX ? URL.parse(value.trim()) : null
  if (!url || !isInvokeUrl(url)) throw new Error(CLOVA_COPY.badUrl)
  return url.href
}

/**
 * The added dots accept the domain itself and its subdomains, but not a longer name with the same
 * ending. Testing `href` also catches a bare "?" or "#", for which `search` and `hash` are empty.
 */
const isInvokeUrl = ({ protocol, username, password, port, hostname, pathname, href }: URL): boolean =>
  protocol === 'https:' &&
  !(username || password || port) &&
  `.${hostname}`.endsWith(`.${CLOVA_GATEWAY_DOMAIN}`) &&
  pathname.endsWith(CLOVA_PATH_END) &&
  !/[?#]/.test(href)

export const checkSecret = (value: unknown): string => {
  const secret = typeof value === 'string' ? bareKey(value) : ''
  if (!SECRET.test(secret)) throw new Error(CLOVA_COPY.badSecret)
  return secret
}
