import type { NetworkComputer } from '@pelmoria/contract'
import { UI } from '../../texts'
import { slashQuery } from './slash-menu'
import { atQuery, computerName, hashQuery, matchComputers, matchProjects, withAt, withTag } from './tags'
import type { Completion } from './use-completion'
import type { TagLists } from './use-tag-lists'

/** The menu for the tag at the end of the text; undefined if there is none. */
export const tagMenuOf = (
  text: string,
  { projects, computers, atNote }: TagLists,
): Completion | undefined => {
  if (slashQuery(text) !== undefined) return undefined // a command tags nothing
  const project = hashQuery(text)
  if (project !== undefined) {
    const rows = matchProjects(projects, project).map(({ id, name, dir }) => ({
      id,
      name: `#${name}`,
      detail: dir,
      text: withTag(text, name),
    }))
    return { kind: 'project', label: UI.projectMenu, rows }
  }
  const computer = atQuery(text)
  if (computer === undefined) return undefined
  const rows = matchComputers(computers, computer).map((one) => ({
    id: one.id,
    name: `@${computerName(one)}`,
    detail: describe(one),
    text: withAt(text, computerName(one)),
    disabled: !one.takesWork,
  }))
  return { kind: 'computer', label: UI.computerMenu, rows, note: atNote }
}

const describe = ({ mine, person, label, machine, takesWork, online }: NetworkComputer) => {
  const unable = online ? UI.computerOld : UI.computerOff
  return [mine ? UI.computerMine : person, label && machine, takesWork ? UI.computerTakes : unable]
    .filter(Boolean)
    .join(' · ')
}
