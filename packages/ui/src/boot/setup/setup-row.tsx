import type { SetupItem } from '@pelmoria/contract'
import { type ReactNode, useState } from 'react'
import { ACCOUNT_COPY } from '../../chat'
import { Button, CheckIcon, CodeBlock, FoldMark, Notice, Spinner, type Tone, Unfold } from '../../kit'
import type { InstallNote } from './setup-state'
import { SETUP_COPY } from './texts'

type FrameProps = {
  name: string
  why: string
  state: string
  mark: 'done' | 'busy' | 'open'
  /** The button that unfolds the details. */
  fold?: ReactNode
  children?: ReactNode
}

const Frame = ({ name, why, state, mark, fold, children }: FrameProps) => (
  <li className="grid grid-cols-[20px_104px_1fr_auto_66px] gap-x-3 border-t border-border py-2 text-sm first:border-t-0">
    <span aria-hidden="true" className="grid h-5 place-items-center">
      {mark === 'busy' && <Spinner className="text-info" />}
      {mark === 'open' && <span className="size-3.5 rounded-full border border-muted-foreground" />}
      {mark === 'done' && (
        <span className="grid size-4 place-items-center rounded-full bg-accent text-primary-foreground">
          <CheckIcon size={12} strokeWidth={3} />
        </span>
      )}
    </span>
    <span className="font-semibold">{name}</span>
    <span className="text-muted-foreground">{why}</span>
    <span className={mark === 'busy' ? 'text-info' : 'text-muted-foreground'}>{state}</span>
    <span className="-my-1">{fold}</span>
    <div className="col-span-3 col-start-3 min-w-0">{children}</div>
  </li>
)

type RowProps = { item: SetupItem; busy: boolean; note?: InstallNote }

/** One program, why it is needed, and the state of its installation. */
export const Row = ({ item, busy, note }: RowProps) => {
  const { installed, version, command } = item
  const { name, why, program } = SETUP_COPY.tools[item.tool]
  const state = busy ? SETUP_COPY.installing : installed ? SETUP_COPY.installed : SETUP_COPY.notInstalled
  const [open, setOpen] = useState(false)
  const fold = (
    <Button
      size="sm"
      variant="ghost"
      className="gap-0.5 pr-1"
      aria-expanded={open}
      onClick={() => setOpen(!open)}
    >
      {SETUP_COPY.details}
      <FoldMark open={open} />
    </Button>
  )
  return (
    <Frame name={name} why={why} state={state} mark={busy ? 'busy' : installed ? 'done' : 'open'} fold={fold}>
      <Unfold open={open}>
        <div className="py-1 text-xs text-muted-foreground">
          <p>{SETUP_COPY.program(program, version)}</p>
          {!installed && command && (
            <>
              <p className="mt-2">{SETUP_COPY.command}</p>
              <CodeBlock code={command} className="mt-1 text-xs" />
            </>
          )}
        </div>
      </Unfold>
      {!installed && item.note && <Note tone="waiting">{item.note}</Note>}
      {note && <Note tone={note.tone}>{note.text}</Note>}
    </Frame>
  )
}

type LoginRowProps = {
  state: 'done' | 'needed' | 'unknown'
  claudeHere: boolean
  loggingIn: boolean
  note: string | null
}

export const LoginRow = ({ state, claudeHere, loggingIn, note }: LoginRowProps) => {
  const { loggedIn, loginLater, notLoggedIn } = SETUP_COPY
  const rest = state === 'done' ? loggedIn : claudeHere ? notLoggedIn : loginLater
  return (
    <Frame
      name={ACCOUNT_COPY.loginName}
      why={ACCOUNT_COPY.loginWhy}
      state={loggingIn ? SETUP_COPY.loggingIn : rest}
      mark={loggingIn ? 'busy' : state === 'done' ? 'done' : 'open'}
    >
      {note && <Note tone="failed">{note}</Note>}
    </Frame>
  )
}

const Note = ({ tone, children }: { tone: Tone; children: string }) => (
  <Notice tone={tone} className="py-0.5 text-xs">
    {children}
  </Notice>
)
