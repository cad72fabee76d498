// Parses the results of the control program.
import type { CallToolResult } from '@modelcontextprotocol/sdk/types.js'
import { type Fields, fields, isRecord, parseJson, text } from '@pelmoria/contract'
import { type Rect, readRect } from '../platform'

export interface DesktopApp {
  name: string
  pid?: number
  bundleId?: string
}

export interface DesktopWindow {
  id: string
  pid?: number
  appName: string
  title: string
  bounds?: Rect
  visible: boolean
  focused: boolean
  /** Whether the accessibility service can read the window's elements. */
  accessible: boolean
  minimized: boolean
}

/** The record `{ ok, data }` of a result; empty without one. */
export const envelopeOf = ({ structuredContent, content }: CallToolResult): Fields => {
  if (isRecord(structuredContent)) return structuredContent
  return fields(parseJson(content.find((block) => block.type === 'text')?.text ?? ''))
}

export const failed = (result: CallToolResult): boolean =>
  result.isError === true || envelopeOf(result).ok === false

const recordsIn = (result: CallToolResult): Fields[] => {
  const { data } = envelopeOf(result)
  const list = [data, fields(data).apps, fields(data).windows].find(Array.isArray)
  return list?.filter(isRecord) ?? []
}

const pidOf = ({ pid }: Fields) => (typeof pid === 'number' ? pid : undefined)

/** The applications in a result of `desktop_list_apps`. */
export const appsIn = (result: CallToolResult): DesktopApp[] =>
  recordsIn(result).map((app) => ({
    name: text(app.name) ?? '',
    pid: pidOf(app),
    bundleId: text(app.bundle_id),
  }))

/** The windows in a result of `desktop_list_windows`. */
export const windowsIn = (result: CallToolResult): DesktopWindow[] =>
  recordsIn(result).map((window) => ({
    id: text(window.id) ?? '',
    pid: pidOf(window),
    appName: text(window.app_name) ?? '',
    title: text(window.title) ?? '',
    bounds: readRect(window.bounds),
    visible: window.visible !== false,
    focused: window.is_focused === true,
    accessible: window.accessible !== false,
    minimized: window.minimized === true,
  }))

/** Whether this is one of our own processes, or has our name. */
export const isOwnApp = (
  { name, pid }: Pick<DesktopApp, 'name' | 'pid'>,
  selfPids: ReadonlySet<number>,
): boolean => (pid !== undefined && selfPids.has(pid)) || /^pelmoria\b/i.test(name)
