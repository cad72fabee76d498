import { mkdirSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { StandInCloud } from '@pelmoria/stand-ins/cloud'
import { StartedApplication } from './started-application'

/** What a cloud needs for pages to use live rooms and their files. */
export const ROOMS_CLOUD = { liveRooms: true, secureStorage: true }

/** Starts the application in a folder that is signed in to the account of that address. */
export const startSignedIn = (cloud: StandInCloud, email: string, folder: string, env: NodeJS.ProcessEnv) => {
  const data = path.join(folder, 'data')
  mkdirSync(data)
  writeFileSync(path.join(data, 'pelmoria-session.json'), JSON.stringify(cloud.accounts.session(email)))
  return new StartedApplication(folder, { ...env, ...cloud.env, HOME: folder })
}
