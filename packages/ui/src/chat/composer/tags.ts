// "#" tags a project and "@" a computer. The agent may give work to another project or computer only if the message of
// its turn tags it.
import type { NetworkComputer } from '@pelmoria/contract'
import type { ChatTarget } from '../chat-target'
import { CHAT_COPY } from '../texts'

export type TagProject = { id: string; name: string; dir: string }
type Named = { id: string; name: string }
type Picked = readonly { id: string }[]

const MENU_MAX = 8

/** The characters that continue a name. A Korean letter ends it, since a particle follows a name without a space. */
const NAME_GOES_ON = { '#': /^\.?[\w-]/, '@': /^(\.?[\w-]|[/\\])/ }

/** macOS splits the letters of Korean file names into parts, so names are normalised before they are compared. */
export const fold = (text: string) => text.normalize('NFC').toLowerCase()

export const computerName = ({ label, machine }: NetworkComputer) => label || machine

/** The tag that is being typed at the end of the text, without its "#". `atQuery` does the same for "@". */
export const hashQuery = (text: string) => /(?:^|\s)#([^\s#]*)$/.exec(text)?.[1]
export const atQuery = (text: string) => /(?:^|\s)@([^\s@/\\]*)$/.exec(text)?.[1]

const replaceQuery = (text: string, query: string | undefined, name: string) =>
  query === undefined ? text : `${text.slice(0, text.length - query.length)}${name} `

export const withTag = (text: string, name: string) => replaceQuery(text, hashQuery(text), name)
export const withAt = (text: string, name: string) => replaceQuery(text, atQuery(text), name)

export const matchProjects = (projects: readonly TagProject[], query: string, max = MENU_MAX) => {
  const q = fold(query)
  const rank = ({ name }: TagProject) => (fold(name).startsWith(q) ? 0 : 1)
  return projects
    .filter(({ name }) => fold(name).includes(q))
    .sort((a, b) => rank(a) - rank(b))
    .slice(0, max)
}

export const matchComputers = (computers: readonly NetworkComputer[], query: string, max = MENU_MAX) => {
  const q = fold(query)
  const nameOf = (computer: NetworkComputer) => fold(computerName(computer))
  const rank = (computer: NetworkComputer) =>
    (computer.takesWork ? 0 : 2) + (nameOf(computer).startsWith(q) ? 0 : 1)
  return computers
    .filter(
      (one) => nameOf(one).includes(q) || fold(one.machine).includes(q) || fold(one.person).startsWith(q),
    )
    .sort((a, b) => rank(a) - rank(b))
    .slice(0, max)
}

/**
 * The ids that a text tags. Where several names fit, those picked from the menu win, then the longest. Two equal names
 * tag nothing.
 */
const taggedIds = (text: string, sigil: '#' | '@', items: readonly Named[], picked: Picked): string[] => {
  const low = fold(text)
  const named = items.map(({ id, name }) => ({ id, name: fold(name) })).filter(({ name }) => name)
  const ids = [...low.matchAll(new RegExp(`(?<![\\p{L}\\p{N}_])${sigil}`, 'gu'))].flatMap(({ index }) => {
    const rest = low.slice(index + 1)
    const fitting = named.filter(
      ({ name }) => rest.startsWith(name) && !NAME_GOES_ON[sigil].test(rest.slice(name.length)),
    )
    const chosen = fitting.filter(({ id }) => picked.some((pick) => pick.id === id))
    const candidates = chosen.length > 0 ? chosen : fitting
    const longest = Math.max(...candidates.map(({ name }) => name.length))
    const winners = new Set(candidates.filter(({ name }) => name.length === longest).map(({ id }) => id))
    return winners.size === 1 ? [...winners] : []
  })
  return [...new Set(ids)]
}

export const taggedProjects = (text: string, projects: readonly TagProject[], picked: Picked) =>
  taggedIds(text, '#', projects, picked)

export const taggedComputers = (text: string, computers: readonly NetworkComputer[], picked: Picked) => {
  const names = computers.flatMap(({ id, label, machine }) =>
    [label ?? '', machine].map((name) => ({ id, name })),
  )
  return taggedIds(text, '@', names, picked).filter((id) =>
    computers.some((one) => one.id === id && one.takesWork),
  )
}

/** Why "@" offers nothing in a conversation. */
export const atNoteOf = (
  target: ChatTarget['kind'],
  supportsTags: boolean,
  viewKnown: boolean,
  computerCount: number,
) => {
  if (target === 'zun') return CHAT_COPY.atInAssistant
  if (!viewKnown) return undefined
  if (!supportsTags) return CHAT_COPY.atNotHere
  return computerCount > 0 ? undefined : CHAT_COPY.atNoComputers
}
