/*
 * Stands in for the sign-in service that the store's client library calls. A custom token is
 * exchanged for an ID token and a refresh token, and the refresh token later yields new ID tokens.
 * The store reads the user from the ID token with `userOfIdToken`.
 */
import { fieldsOf, Refusal, type Routes } from '../http'
import type { RoomData } from './room-data'

const LIFE_S = 3600

/** An unsigned JSON Web Token. */
const idToken = (userId: string): string => {
  // JSON Web Tokens count time in seconds, not milliseconds.
  const iat = Math.floor(Date.now() / 1000)
  const claims = {
    sub: userId,
    user_id: userId,
    iat,
    exp: iat + LIFE_S,
    auth_time: iat,
    pelmoria_uid: userId,
  }
  // The empty third part leaves a dot at the end, where a signed token has its signature.
  return ['{"alg":"none"}', JSON.stringify(claims), '']
    .map((part) => Buffer.from(part).toString('base64url'))
    .join('.')
}

/**
 * Reads the claims, the part after the first dot. The lookup route refuses undefined, while the
 * store goes on with an empty user id.
 */
export const userOfIdToken = (token: string): string | undefined => {
  const { pelmoria_uid } = fieldsOf(Buffer.from(token.split('.')[1] ?? '', 'base64url').toString())
  return typeof pelmoria_uid === 'string' ? pelmoria_uid : undefined
}

const refuse = (message: string): never => {
  throw new Refusal(400, { error: { code: 400, message } })
}

/** The sign-in service of the document store. */
export const storeSignInRoutes = ({ customTokens, refreshTokens }: RoomData): Routes => ({
  'POST /identitytoolkit.googleapis.com/v1/accounts:signInWithCustomToken': ({ body }) => {
    const userId = customTokens.get(body.token) ?? refuse('INVALID_CUSTOM_TOKEN')
    return {
      idToken: idToken(userId),
      refreshToken: refreshTokens.issue(userId).token,
      expiresIn: String(LIFE_S),
    }
  },
  'POST /identitytoolkit.googleapis.com/v1/accounts:lookup': ({ body }) => ({
    users: [{ localId: userOfIdToken(String(body.idToken)) ?? refuse('INVALID_ID_TOKEN') }],
  }),
  'POST /securetoken.googleapis.com/v1/token': ({ body: { refresh_token } }) => {
    const token = idToken(refreshTokens.get(refresh_token) ?? refuse('TOKEN_EXPIRED'))
    // The refresh token stays the same, so the client can use it again.
    return { id_token: token, access_token: token, refresh_token, expires_in: String(LIFE_S) }
  },
})
