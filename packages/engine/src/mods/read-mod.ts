import { readFileSync } from 'node:fs'
import path from 'node:path'
import type { ModInfo, ModSource } from '@pelmoria/contract'
import { cut, entryStatus, sha256 } from '../core'
import { InvalidMod, MAX_MOD_JSON_BYTES, readManifest } from './manifest'
import { withModTokens } from './mod-tokens'
import { MODS_COPY as COPY } from './texts'
import { type ModTrust, stateOf } from './trust'

export const MOD_FOLDER = /^[a-z0-9][a-z0-9-]{0,39}$/
const MAX_VIEW_BYTES = 512 * 1024
const VIEW_FILES = ['view.html', 'view.css', 'view.js']

/** Everything outside a mod's own files that decides whether it runs and what it shows. */
export interface ModContext {
  cwd: string
  home: string
  trust(id: string): ModTrust | undefined
  /** The stylesheet of the design tokens, which the views include. Missing when the caller does not need the views. */
  tokens?: string
  allOff: boolean
  /** Whether the agent or the project already has a command of that name. */
  isReserved(command: string): boolean
}

/** Reads one mod of a mods folder. Each file is read once, so that hash, state and view belong together. */
export const readMod = (context: ModContext, source: ModSource, modsDir: string, folder: string): ModInfo => {
  const identity = { id: `${source}:${cut(folder, 40)}`, source, folder: cut(folder, 40) }
  try {
    if (!MOD_FOLDER.test(folder)) throw new InvalidMod(COPY.badFolder)
    const { manifest, view, hash, updatedAt } = readFiles(path.join(modsDir, folder))
    const mod = { ...identity, ...manifest, updatedAt, ...(source === 'project' && { hash }) }
    if (mod.command && context.isReserved(mod.command.name))
      return invalidMod(mod, COPY.reserved(mod.command.name))

    const state = stateOf(mod, context.trust(mod.id), context.allOff)
    if (state.state !== 'on' || mod.place === 'command') return { ...mod, ...state }
    const [html = '', css, js] = view
    return { ...mod, ...state, html: withModTokens(html, context.tokens), css, js }
  } catch (error) {
    if (error instanceof InvalidMod) return invalidMod({ ...identity, updatedAt: 0 }, error.message)
    throw error
  }
}

export const invalidMod = (
  { id, source, folder, updatedAt }: Pick<ModInfo, 'id' | 'source' | 'folder' | 'updatedAt'>,
  reason: string,
): ModInfo => ({
  id,
  source,
  folder,
  name: folder,
  description: '',
  icon: 'layers',
  data: [],
  updatedAt,
  state: 'invalid',
  reason,
})

const readFiles = (dir: string) => {
  const folder = entryStatus(dir)
  if (!folder?.isDirectory()) throw new InvalidMod(COPY.notFolder)
  const json = readPart(dir, 'mod.json', MAX_MOD_JSON_BYTES)
  if (!json) throw new InvalidMod(COPY.noManifest)
  const manifest = readManifest(json.text)

  const parts = VIEW_FILES.map((file) => readPart(dir, file, MAX_VIEW_BYTES))
  if (!parts[0] && manifest.place !== 'command') throw new InvalidMod(COPY.noView)
  if (parts.reduce((sum, part) => sum + (part?.size ?? 0), 0) > MAX_VIEW_BYTES)
    throw new InvalidMod(COPY.tooBig(VIEW_FILES.join('·')))

  const view = parts.map((part) => part?.text)
  const updatedAt = Math.floor(Math.max(...[folder, json, ...parts].map((one) => one?.mtimeMs ?? 0)))
  return { manifest, view, hash: modHash([json.text, ...view]), updatedAt }
}

/** The hash of a mod's files. A missing file counts as null. */
const modHash = (texts: (string | undefined)[]): string => sha256(JSON.stringify(texts))

const readPart = (dir: string, name: string, max: number) => {
  const file = path.join(dir, name)
  const status = entryStatus(file)
  if (status?.isSymbolicLink()) throw new InvalidMod(COPY.link(name))
  if (!status?.isFile()) return undefined
  if (status.size > max) throw new InvalidMod(COPY.tooBig(name))
  try {
    return { text: readFileSync(file, 'utf8'), size: status.size, mtimeMs: status.mtimeMs }
  } catch {
    return undefined // an unreadable file counts as absent
  }
}
