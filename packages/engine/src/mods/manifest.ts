/*
 * Turns the text of a mod's manifest into a typed object, or throws at the first broken rule.
 * Checks run from the outside in: size, JSON syntax, known and required keys, then single values.
 * The command and the file path come last, since their rules depend on the data list that was read
 * before. The helpers throw `InvalidMod` themselves, so a value that they return has passed its
 * checks.
 */
import {
  type Fields,
  isRecord,
  isVisibleText,
  MOD_DATA,
  MOD_ICONS,
  MOD_PLACES,
  type ModCommand,
  type ModDataKind,
  type ModIcon,
  type ModPlace,
  parseJson,
} from '@pelmoria/contract'
import { cut } from '../core'
import { checkProjectPath } from './data/project-path'
import { MODS_COPY as COPY } from './texts'

/**
 * Compared below with UTF-16 units, which never outnumber the UTF-8 bytes, so a file within this
 * size in bytes also passes there.
 */
export const MAX_MOD_JSON_BYTES = 8 * 1024
const MAX_NAME = 40
const MAX_DESCRIPTION = 200
const MAX_COMMAND_TEXT = 2000
const REQUIRED = ['name', 'description', 'place', 'data']
const KEYS = [...REQUIRED, 'icon', 'command', 'text', 'file']
/**
 * One to 16 characters: a lower-case Latin letter or Hangul syllable, then up to 15 more with
 * digits and hyphens. "정리-2" passes, "/go" fails at the slash.
 */
const COMMAND_NAME = /^[a-z가-힣][a-z0-9가-힣-]{0,15}$/

/**
 * `command` is set just when `place` is 'command', and `file` just when `data` includes
 * 'project-file'.
 */
interface ModManifest {
  name: string
  description: string
  place: ModPlace
  data: ModDataKind[]
  icon: ModIcon
  command?: ModCommand
  file?: string
}

/** The mod is invalid. The message is for its author. */
export class InvalidMod extends Error {}

/** Reads "mod.json"; throws `InvalidMod` for the first rule that it breaks. */
export const readManifest = (text: string): ModManifest => {
  if (text.length > MAX_MOD_JSON_BYTES) throw new InvalidMod(COPY.tooBig('mod.json'))
  const json = parseJson(text)
  // `undefined` stands for a syntax error. The text "null" is valid JSON and fails at the next
  // check instead.
  if (json === undefined) throw new InvalidMod(COPY.notJson)
  if (!isRecord(json)) throw new InvalidMod(COPY.notObject)
  const unknown = Object.keys(json).find((key) => !KEYS.includes(key))
  if (unknown !== undefined) throw new InvalidMod(COPY.unknownKey(quoted(unknown), KEYS))
  requireKeys(json, REQUIRED)

  const name = readLine(json, 'name', MAX_NAME)
  const description = readLine(json, 'description', MAX_DESCRIPTION)
  // The default replaces a missing icon, not a null one, which goes on to the check.
  const { place, icon = 'layers' } = json
  if (!isOneOf(MOD_PLACES, place)) throw new InvalidMod(COPY.badPlace)
  const data = readData(json.data)
  if (!isOneOf(MOD_ICONS, icon)) throw new InvalidMod(COPY.badIcon(quoted(icon)))
  const command = readCommand(json, data)
  const file = readFilePath(json, data)
  return { name, description, place, data, icon, ...(command && { command }), ...(file && { file }) }
}

export const isOneOf = <Value>(values: readonly Value[], value: unknown): value is Value =>
  values.includes(value as Value)

/** `JSON.stringify` instead of `String`, which throws for an object with its own "toString". */
const quoted = (value: unknown): string => cut(typeof value === 'string' ? value : JSON.stringify(value), 40)

const requireKeys = (json: Fields, keys: string[]): void => {
  // A key with a null value counts as present and is left to the later type checks.
  const missing = keys.find((key) => !(key in json))
  if (missing) throw new InvalidMod(COPY.missingKey(missing))
}

const readLine = (json: Fields, key: string, max: number): string => {
  const value = json[key]
  const line = typeof value === 'string' ? value.trim() : ''
  // The length is measured after trimming, so 40 letters between two spaces still fit a maximum of
  // 40.
  if (line.length > max || !isVisibleText(line)) throw new InvalidMod(COPY.badText(key, max))
  return line
}

const readData = (data: unknown): ModDataKind[] => {
  if (!Array.isArray(data)) throw new InvalidMod(COPY.dataNotList)
  return data.map((kind: unknown, index) => {
    if (!isOneOf(MOD_DATA, kind)) throw new InvalidMod(COPY.badData(quoted(kind)))
    // For ['git', 'git'], the second entry has index 1 but is first found at 0, so it is refused.
    if (data.indexOf(kind) < index) throw new InvalidMod(COPY.dataTwice(kind))
    return kind
  })
}

const readCommand = (json: Fields, data: ModDataKind[]): ModCommand | undefined => {
  if (json.place !== 'command') {
    if ('command' in json || 'text' in json) throw new InvalidMod(COPY.commandOnly)
    return undefined
  }
  requireKeys(json, ['command', 'text'])
  const name = json.command
  if (typeof name !== 'string' || !COMMAND_NAME.test(name)) throw new InvalidMod(COPY.badCommand)
  // Line breaks are unified before the length check, so "\r\n" counts as one character.
  const text = typeof json.text === 'string' ? json.text.replaceAll('\r\n', '\n').trim() : ''
  if (text.length > MAX_COMMAND_TEXT || !isVisibleText(text, true))
    throw new InvalidMod(COPY.badCommandText(MAX_COMMAND_TEXT))
  if (data.length > 0) throw new InvalidMod(COPY.commandData)
  return { name, text }
}

const readFilePath = (json: Fields, data: ModDataKind[]): string | undefined => {
  if (!data.includes('project-file')) {
    if ('file' in json) throw new InvalidMod(COPY.fileUnused)
    return undefined
  }
  if (!('file' in json)) throw new InvalidMod(COPY.noFile)
  const checked = checkProjectPath(json.file)
  if ('reason' in checked) throw new InvalidMod(checked.reason)
  return checked.path
}
