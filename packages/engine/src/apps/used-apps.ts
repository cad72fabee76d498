import { existsSync, readdirSync } from 'node:fs'
import path from 'node:path'
import { type AppId, fields, records } from '@pelmoria/contract'
import { type Db, readJson } from '../core'
import type { ImageKeys } from '../vault'

/** For each app, whether it is on at first: because the person has used it, or by default. */
export type AppUse = Record<AppId, boolean>

interface Traces {
  db: Db
  dataDir: string
  /** Folders that may hold graphs, besides those of the conversations. */
  folders: string[]
  meetingsDir: string
  /** Tells which picture and video services have a stored key. */
  imageKeys?: Pick<ImageKeys, 'has'>
}

const IMAGE_PROVIDERS = ['openai', 'google']
const VIDEO_PROVIDERS = ['byteplus', 'kling', 'fal']
/** Node kinds that only video graphs have. */
const VIDEO_KINDS = [
  'video_input',
  'text_to_video',
  'image_to_video',
  'video_extend',
  'trim',
  'concat',
  'last_frame',
  'add_audio',
  'video_output',
]
const GRAPHS_READ = 200

/** Searches for traces of use on a PC where nobody has chosen apps yet. Apps that leave no traces get their default. */
export const usedApps = (traces: Traces): AppUse => {
  const { db, dataDir, folders, meetingsDir } = traces
  const jobs = readJson(path.join(dataDir, 'video-jobs.json'))
  let image =
    hasKey(traces, IMAGE_PROVIDERS) || db.prepare('SELECT 1 FROM image_spend LIMIT 1').get() !== undefined
  let video = hasKey(traces, VIDEO_PROVIDERS) || (Array.isArray(jobs) && jobs.length > 0)
  for (const folder of new Set([...folders, ...conversationFolders(db)])) {
    if (image && video) break
    const graphs = graphsIn(folder)
    image ||= graphs.any
    video ||= graphs.video
  }
  const meeting = filesIn(meetingsDir).some((one) => existsSync(path.join(meetingsDir, one, 'meeting.json')))
  return { image, video, tax: false, dispatch: false, cards: false, slides: true, meeting }
}

const hasKey = ({ imageKeys }: Traces, providers: string[]): boolean =>
  providers.some((provider) => imageKeys?.has(provider))

const conversationFolders = (db: Db): string[] =>
  db.prepare<[], string>("SELECT DISTINCT cwd FROM sessions WHERE kind IN ('zun', 'project')").pluck().all()

/** Whether a folder holds graphs, and among them one for videos. */
export const graphsIn = (folder: string): { any: boolean; video: boolean } => {
  const place = path.join(folder, '.pelmoria', 'image')
  const files = filesIn(place).filter((name) => name.toLowerCase().endsWith('.json'))
  const video = files
    .slice(0, GRAPHS_READ)
    .some((name) =>
      records(fields(readJson(path.join(place, name))).nodes).some(({ kind }) =>
        VIDEO_KINDS.includes(String(kind)),
      ),
    )
  return { any: files.length > 0, video }
}

const filesIn = (folder: string): string[] => {
  try {
    return readdirSync(folder)
  } catch {
    return [] // no such folder
  }
}
