// Google's "interactions" endpoint returns pictures directly, and makes clips in the background. Sounds come either
// way.
import type { Fields } from '@pelmoria/contract'
import type { CallContext } from '../flow/model-adapter'
import { jsonCall } from './ask-provider'
import { PROVIDER_URLS } from './provider-addresses'

export const GOOGLE = 'Google'

export const googleHeaders = (key: string): Record<string, string> => ({ 'x-goog-api-key': key })

export const interact = (body: Fields, context: CallContext): Promise<Fields> =>
  jsonCall(
    GOOGLE,
    PROVIDER_URLS.googleInteractions,
    { method: 'POST', headers: googleHeaders(context.key), body },
    context,
  )

/**
 * Whether the value can be an interaction's id. It becomes a segment of a URL, where "." and ".." would lead to another
 * path.
 */
export const isInteractionId = (id: unknown): id is string =>
  typeof id === 'string' && /^(?!\.\.?$)[\w\-/.]{1,200}$/.test(id)

export const fetchInteraction = (id: string, context: CallContext): Promise<Fields> =>
  jsonCall(
    GOOGLE,
    `${PROVIDER_URLS.googleInteractions}/${encodeURIComponent(id)}`,
    { method: 'GET', headers: googleHeaders(context.key) },
    context,
  )

/** The key may only be sent to this origin. */
export const isAtGoogle = (url: string): boolean =>
  URL.canParse(url) && new URL(url).origin === new URL(PROVIDER_URLS.googleInteractions).origin
