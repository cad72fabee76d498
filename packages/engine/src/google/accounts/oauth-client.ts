import { fields, parseJson, text } from '@pelmoria/contract'
import { readJson } from '../../core'
import { OAUTH_COPY } from '../texts'

export interface OAuthClient {
  clientId: string
  clientSecret: string
}

const clientIn = (value: unknown): OAuthClient | null => {
  const { installed, web } = fields(value)
  const record = fields(installed ?? web ?? value)
  const clientId = text(record.client_id)?.trim()
  const clientSecret = text(record.client_secret)?.trim()
  return clientId?.endsWith('.apps.googleusercontent.com') && clientSecret ? { clientId, clientSecret } : null
}

/** Parses the JSON file that Google's console offers for download. */
export const parseClientJson = (json: string): OAuthClient => {
  const client = clientIn(parseJson(json))
  if (!client) throw new Error(OAUTH_COPY.badClient)
  return client
}

/** Reads the client from a file of Google's console. Null if the file contains none. */
export const readGoogleClient = (file: string): OAuthClient | null => clientIn(readJson(file))
