// Calls of the cloud's API for live rooms: configuration, sign-in tokens of the document store, and addresses of files.
import { fields, text } from '@pelmoria/contract'
import type { ClientConfig, RoomFilesCall, StoreToken } from '@pelmoria/engine'
import { bearer, bodyFields, discard, type Fetch, jsonPost, timeLimit } from '../cloud/http'
import { type CloudAuth, sendWithToken } from '../cloud/rest'

/**
 * Only a code of this shape becomes the error's text, so callers can compare it. Anything else is
 * replaced by the status.
 */
const ERROR_CODE = /^[a-z_]{1,40}$/

export const parseClientConfig = (answer: unknown): ClientConfig => {
  const { firebase, rooms } = fields(answer)
  const store = fields(firebase)
  const [apiKey, projectId] = [text(store.apiKey), text(store.projectId)]
  const { databaseURL } = store
  // The database address may be null but has to be stated: undefined makes the whole section null.
  // An empty string passes here and becomes null below.
  const hasStoreConfig = apiKey && projectId && (databaseURL === null || typeof databaseURL === 'string')
  // Only the boolean true counts. Files depend on this flag too, so they are off whenever direct
  // text is.
  const directText = fields(rooms).directText === true
  return {
    firebase: hasStoreConfig ? { apiKey, projectId, databaseURL: databaseURL || null } : null,
    rooms: { directText, files: directText && fields(rooms).files === true },
  }
}

/** Returns a function that loads the configuration from the server. */
export const clientConfig = (apiUrl: string, fetcher: Fetch) => async (): Promise<ClientConfig> => {
  const response = await fetcher(`${apiUrl}/v1/config`, { signal: timeLimit() })
  if (response.ok) return parseClientConfig(await response.json())
  // The body of a failed answer is not needed, and is let go before the error leaves the function.
  discard(response)
  throw new Error(`config ${response.status}`)
}

/**
 * The request is built inside the callback, because a 401 leads to a second call with a fresh
 * token, which needs its own header.
 */
const postSignedIn = (url: string, body: object, auth: CloudAuth, fetcher: Fetch): Promise<Response> =>
  sendWithToken(auth, (token) => fetcher(url, jsonPost(body, bearer(token))))

export const firestoreToken =
  (authUrl: string, auth: CloudAuth, fetcher: Fetch) => async (): Promise<StoreToken> => {
    const response = await postSignedIn(`${authUrl}/v1/desktop/auth/firestore-token`, {}, auth, fetcher)
    // The body is read before the status is checked, so a failed answer does not keep an unread
    // one.
    const { token, userId } = await bodyFields(response)
    if (!response.ok) throw new Error(`firestore-token ${response.status}`)
    if (typeof token !== 'string' || typeof userId !== 'string')
      throw new Error('firestore-token: bad answer')
    return { token, userId }
  }

/**
 * The action becomes the last part of the path. A 409 with the code `message_exists` throws
 * exactly that, while a 409 without a usable code throws `files_409`.
 */
export const roomFilesCall =
  (apiUrl: string, auth: CloudAuth, fetcher: Fetch): RoomFilesCall['call'] =>
  async (action, body) => {
    const response = await postSignedIn(`${apiUrl}/v1/rooms/files/${action}`, body, auth, fetcher)
    const answer = await bodyFields(response)
    if (response.ok) return answer
    const { code } = answer
    throw new Error(typeof code === 'string' && ERROR_CODE.test(code) ? code : `files_${response.status}`)
  }
