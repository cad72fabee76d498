import { Button } from '../../kit'
import { UI } from '../../texts'
import type { SlashLists } from './slash-menu'

type Props = { query: string; commands: SlashLists['commands']; onPick: (text: string) => void }

/** The mod commands that begin with what is typed. */
export const CommandHints = ({ query, commands, onPick }: Props) => {
  const fitting = commands.filter(({ name }) => name.startsWith(query))
  if (fitting.length === 0) return null
  return (
    <ul aria-label={UI.modCommands} className="flex flex-wrap gap-1 px-2 pt-2">
      {fitting.map(({ name, label, text }) => (
        <li key={name}>
          <Button size="sm" onClick={() => onPick(text)}>{`/${name} · ${label}`}</Button>
        </li>
      ))}
    </ul>
  )
}
