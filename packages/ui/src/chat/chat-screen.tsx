import type { EngineClient, SessionView } from '@pelmoria/contract'
import { type ReactNode, useCallback, useMemo, useRef, useState } from 'react'
import { useArrivals } from '../kit'
import { AppHostContext } from './app-views/app-host-context'
import { ChatApproval } from './approvals/chat-approval'
import { ArrivingCard } from './arriving-card'
import { ChatHeader } from './chat-header'
import type { ChatState } from './chat-state'
import { type ChatTarget, identityOf } from './chat-target'
import { attachmentsOf } from './composer/attachments'
import { Composer } from './composer/composer'
import { drafts } from './composer/drafts'
import type { DropPlaces } from './composer/use-drops'
import { ContextChip } from './handoff/context-chip'
import { useFreshStart } from './handoff/use-fresh-start'
import { lacks } from './lacks'
import { LoginCard } from './login/login-card'
import { AttachmentContext } from './messages/attachment-context'
import { FollowUpContext } from './messages/follow-up-context'
import { type OpenSession, OpenSessionContext } from './messages/open-session-context'
import { BetaToggle } from './modes/beta-toggle'
import { CodeModeToggle } from './modes/code-mode-toggle'
import { WorkflowModeToggle } from './modes/workflow-mode-toggle'
import { ModelPicker } from './pickers/model-picker'
import { ProviderPicker } from './pickers/provider-picker'
import { Transcript } from './transcript'
import { useSession } from './use-session'
import { useSessionView } from './use-session-view'
import { useTalk } from './use-talk'
import { WorkflowCard } from './workflows/workflow-card'

/** What the chat hands to the element beside it. */
export interface ChatNeighbour {
  state: ChatState
  /** Null for the assistant, and until it is known. */
  view: SessionView | null
  /** A place in the chat's header for the neighbour's own buttons; null until it is drawn. */
  toolbarSlot: HTMLElement | null
  /** Puts words into the composer: in place of its text, or with `keep` after it. */
  followUp: (text: string, keep?: boolean) => void
  /** Absent where no other conversation can be opened. */
  openSession?: OpenSession
}

export interface ChatScreenProps extends DropPlaces {
  client: EngineClient
  target: ChatTarget
  /** The project of a project conversation. */
  projectId?: string
  /** The page runs at the PC itself. */
  canRun?: boolean
  title: string
  subtitle?: string
  placeholder?: string
  /** Opens another conversation. */
  onOpenSession?: OpenSession
  rail?: (chat: ChatNeighbour) => ReactNode
}

/** One conversation with what stands beside it. Give it the conversation's key as `key`. */
export const ChatScreen = ({
  client,
  target,
  projectId,
  canRun = false,
  title,
  subtitle,
  placeholder,
  folder,
  pathOf,
  onOpenSession,
  rail,
}: ChatScreenProps) => {
  const state = useSession(client, target)
  const view = useSessionView(client, target.kind === 'session' ? target.key : undefined, projectId)
  const arrivals = useArrivals(
    state.approvals.map(({ id }) => id),
    { loaded: state.loaded },
  )
  const [toolbarSlot, setToolbarSlot] = useState<HTMLElement | null>(null)
  const { send, stop, takeBack, problem, setProblem } = useTalk(client, target)
  const freshStart = useFreshStart({ client, view, messages: state.messages, onOpenSession })
  const composer = useRef<HTMLTextAreaElement>(null)
  const draftKey = identityOf(target)

  const followUp = useCallback(
    (text: string, keep?: boolean) => {
      drafts.insert(draftKey, text, keep)
      composer.current?.focus()
    },
    [draftKey],
  )

  const appHost = useMemo(
    () => (state.key === null ? null : { client, sessionKey: state.key }),
    [client, state.key],
  )

  return (
    <div className="flex h-full min-w-0 flex-1 gap-2 overflow-x-auto">
      <section
        aria-label={title}
        className="flex min-w-90 flex-1 flex-col overflow-hidden rounded-2xl border border-border bg-background"
      >
        <AttachmentContext value={client}>
          <AppHostContext value={appHost}>
            <FollowUpContext value={followUp}>
              <OpenSessionContext value={onOpenSession}>
                <Transcript
                  state={state}
                  header={
                    <ChatHeader title={title} subtitle={subtitle}>
                      {rail && <div ref={setToolbarSlot} />}
                    </ChatHeader>
                  }
                  cards={
                    <>
                      {state.approvals.map((approval) => (
                        <ArrivingCard key={approval.id} step={arrivals(approval.id)} heir={composer}>
                          <ChatApproval client={client} approval={approval} atPc={canRun} />
                        </ArrivingCard>
                      ))}
                      {canRun && <LoginCard client={client} state={state} draftKey={draftKey} />}
                    </>
                  }
                />
              </OpenSessionContext>
            </FollowUpContext>
          </AppHostContext>
        </AttachmentContext>
        <Composer
          ref={composer}
          draftKey={draftKey}
          attachments={attachmentsOf(draftKey, client)}
          folder={folder}
          pathOf={pathOf}
          placeholder={placeholder}
          busy={state.phase !== 'idle' || state.held > 0}
          noSteer={lacks(view, 'steer') || view?.handoff?.state === 'writing'}
          onSend={send}
          onStop={stop}
          onTakeBack={takeBack}
          tools={
            view && (
              <>
                <WorkflowModeToggle client={client} view={view} onProblem={setProblem} />
                <CodeModeToggle client={client} view={view} onProblem={setProblem} />
              </>
            )
          }
          above={
            <>
              {view && <WorkflowCard view={view} />}
              {view && (
                <div className="flex min-h-8 flex-wrap items-center gap-1 pb-1 empty:hidden">
                  <ProviderPicker client={client} view={view} atPc={canRun} onProblem={setProblem} />
                  <ModelPicker client={client} view={view} onProblem={setProblem} />
                  <BetaToggle client={client} view={view} onProblem={setProblem} />
                  <ContextChip
                    {...freshStart}
                    tokens={view.contextTokens}
                    handoff={view.handoff}
                    noHandoff={lacks(view, 'handoff')}
                  />
                </div>
              )}
              {problem && <Problem>{problem}</Problem>}
            </>
          }
        />
      </section>
      {rail?.({
        state,
        view,
        toolbarSlot,
        followUp,
        openSession: onOpenSession,
      })}
    </div>
  )
}

const Problem = ({ children }: { children: string }) => (
  <p role="alert" className="px-3 pb-2 text-sm text-danger">
    {children}
  </p>
)
