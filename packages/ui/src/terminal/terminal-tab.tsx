import type { EngineClient } from '@pelmoria/contract'
import type { ReactNode } from 'react'
import { startSnippetDrag } from '../chat'
import { IconButton, ReloadIcon, tooltip } from '../kit'
import type { TabBodyProps } from '../rail'
import { ShellTabs } from './shell-tabs'
import { TERMINAL_TAB_COPY as COPY } from './texts'
import { useShells } from './use-shells'

export const TerminalBody = ({ client, chat: { state }, actions }: TabBodyProps) =>
  state.key && <TerminalTab key={state.key} client={client} sessionKey={state.key} actions={actions} />

type Props = { client: EngineClient; sessionKey: string; actions: ReactNode }

const TerminalTab = ({ client, sessionKey, actions }: Props) => {
  const shells = useShells(client, sessionKey)
  const { cwd, exited, selectedText } = shells
  return (
    <>
      <header className="flex h-14 shrink-0 items-center gap-1 pr-3 pl-2">
        <ShellTabs {...shells} />
        <IconButton
          label={COPY.restart}
          title={COPY.restartHint}
          data-opens="terminal"
          onClick={shells.restart}
        >
          <ReloadIcon size={16} />
        </IconButton>
        {actions}
      </header>
      <div className="-mt-2 flex h-7 shrink-0 items-center justify-between gap-2 pr-3 pl-4 text-xs">
        <span role="status" className="truncate text-muted-foreground" {...(cwd && !exited && tooltip(cwd))}>
          {exited ? COPY.exited : cwd}
        </span>
        {selectedText && (
          // biome-ignore lint/a11y/noStaticElementInteractions: from the keyboard the selection is copied instead
          <span
            draggable
            onDragStart={(event) => startSnippetDrag(event, selectedText)}
            className="flex h-6 shrink-0 cursor-grab items-center gap-1 rounded-full bg-accent-soft px-2.5 font-medium"
            {...tooltip(COPY.dragHint)}
          >
            <span aria-hidden>{COPY.grip}</span>
            {COPY.drag}
          </span>
        )}
      </div>
      {/* The padding belongs to the view, so that a selection can begin there. The colours replace the view's own black
          for its viewport and for composed syllables. */}
      <div
        ref={shells.screen}
        className="min-h-0 flex-1 overflow-hidden [&_.xterm]:h-full [&_.xterm]:pt-1 [&_.xterm]:pr-1 [&_.xterm]:pb-3 [&_.xterm]:pl-4 [&_.composition-view]:bg-background! [&_.composition-view]:text-foreground! [&_.composition-view]:underline [&_.xterm-viewport]:bg-transparent!"
      />
    </>
  )
}
