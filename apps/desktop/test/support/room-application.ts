import { mkdirSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { StandInCloud } from '@pelmoria/stand-ins/cloud'

/** Settings of a stand-in cloud that supports live rooms and their files. */
export const ROOMS_CLOUD = { liveRooms: true, secureStorage: true }

/**
 * Signs the application in this folder in to the account of `email`. Returns the environment variables for its start.
 */
export const signedIn = (cloud: StandInCloud, email: string, folder: string): Record<string, string> => {
  const data = path.join(folder, 'data')
  mkdirSync(data)
  writeFileSync(path.join(data, 'pelmoria-session.json'), JSON.stringify(cloud.accounts.session(email)))
  return cloud.env
}
