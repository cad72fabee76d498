/*
 * Draws one project as a row that folds open to its switches and shows, even when folded, how many
 * of them are in effect. The component itself holds only whether it is open. The choices come in
 * with `project`, and a flipped switch is reported through `onTool` or `onConnectors`, so its
 * position follows the data that the parent passes back.
 */
import type { ProjectToolId, ToolsView } from '@pelmoria/contract'
import { useId, useState } from 'react'
import { FoldMark, Unfold } from '../../kit'
import { SwitchRow } from '../parts'
import { TOOLS_COPY } from './texts'

type Props = {
  project: ToolsView
  onTool: (id: ProjectToolId, on: boolean) => void
  onConnectors: (on: boolean) => void
}

/** One project, which expands to show the switches of its tools. */
export const ToolGroup = ({ project: { name, tools, connectors }, onTool, onConnectors }: Props) => {
  const [open, setOpen] = useState(false)
  const listId = useId()
  // One entry per tool and one for the connectors. A tool that is on but unavailable does not
  // count, although its disabled switch still shows as on. With seven tools, three of them on, one
  // of those unavailable, and the connectors on, the header reads 3/8.
  const switches = [...tools.map(({ on, available }) => on && available), connectors.claudeAi]
  // The switches' accessible names start with the project's name, because the same tool labels
  // come back in other groups.
  return (
    <li>
      <button
        type="button"
        aria-expanded={open}
        aria-controls={listId}
        onClick={() => setOpen(!open)}
        className="flex h-11 w-full items-center gap-2 pr-4 pl-3 text-sm transition-colors hover:bg-muted/60 focus-visible:rounded-xl focus-visible:-outline-offset-2"
      >
        <FoldMark open={open} className="text-muted-foreground" />
        <span className="flex-1 truncate text-left font-medium">{name}</span>
        <span className="text-xs text-muted-foreground tabular-nums">
          {TOOLS_COPY.onCount(switches.filter(Boolean).length, switches.length)}
        </span>
      </button>
      <Unfold open={open}>
        <ul id={listId} className="ml-8.5 divide-y border-t [&_label]:pl-0">
          {tools.map(({ id, on, available }) => (
            <SwitchRow
              key={id}
              label={TOOLS_COPY.names[id]}
              name={`${name} ${TOOLS_COPY.names[id]}`}
              note={available ? undefined : TOOLS_COPY.unavailable}
              on={on}
              disabled={!available}
              onChange={(on) => onTool(id, on)}
            />
          ))}
          <SwitchRow
            label={TOOLS_COPY.connectors}
            name={`${name} ${TOOLS_COPY.connectors}`}
            note={TOOLS_COPY.connectorsLine}
            on={connectors.claudeAi}
            onChange={onConnectors}
          />
        </ul>
      </Unfold>
    </li>
  )
}
