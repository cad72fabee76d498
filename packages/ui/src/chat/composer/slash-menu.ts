import type { ModCommand, Skill } from '@pelmoria/contract'
import { UI } from '../../texts'
import { fold } from './tags'
import type { Completion } from './use-completion'

const SKILL_MENU_MAX = 50

/** The contents of the menu that "/" opens. */
export interface SlashLists {
  skills: readonly Skill[]
  /** The commands that the agent already knows, in lower case. */
  knownCommands: readonly string[]
  /** The commands of the mods that are on; the label is the mod's name. */
  commands: readonly (ModCommand & { label: string })[]
  /** Why the list of skills is empty. */
  skillsNote?: string
  /** Called when the person begins a slash command. */
  onSkillMenu?: () => void
}

/** The text after the "/", if the whole text is one slash command without arguments. */
export const slashQuery = (text: string): string | undefined => /^\/(\S*)$/.exec(text)?.[1]

/** Skills whose name begins with the query come first. */
const matchSkills = (skills: readonly Skill[], query: string): Skill[] => {
  const wanted = fold(query)
  const nameBegins = ({ name }: Skill) => fold(name).startsWith(wanted)
  const containsQuery = ({ name, description }: Skill) =>
    [name, description].some((text) => fold(text).includes(wanted))
  const offered = skills.filter(({ userInvocable }) => userInvocable)
  return [
    ...offered.filter(nameBegins),
    ...offered.filter((skill) => !nameBegins(skill) && containsQuery(skill)),
  ]
}

export const skillMenuOf = (
  query: string,
  { skills, knownCommands, commands, skillsNote }: SlashLists,
): Completion => {
  const typed = fold(query)
  const matches = commands.some(({ name }) => name === query) ? [] : matchSkills(skills, query)
  const rows = matches.slice(0, SKILL_MENU_MAX).map(({ name, description }) => {
    const lower = fold(name)
    // Enter must still send "/compact" although a skill "compact-notes" or one about compacting is listed.
    const meant = lower === typed || (lower.startsWith(typed) && !knownCommands.includes(typed))
    return { id: name, name: `/${name}`, detail: description, text: `/${name} `, guess: !meant }
  })
  return { kind: 'skill', label: UI.skillMenu, rows, note: skillsNote }
}

/** The text of a typed mod command, followed by what was typed after its name. */
export const modCommandText = (typed: string, commands: readonly ModCommand[]): string | undefined => {
  const [, name, rest] = /^\/(\S+)\s*(.*)$/s.exec(typed.trim()) ?? []
  const command = commands.find((one) => one.name === name)
  return command && [command.text, rest].filter(Boolean).join('\n\n')
}
