import type { ProjectView, SessionView } from '@pelmoria/contract'
import { PROVIDER_UI } from '../chat'
import { Badge, FoldMark, TrashIcon, tooltip } from '../kit'
import type { ConversationRoute } from '../routes/route'
import { UI } from '../texts'
import { panelDragProps } from './panel-drag'
import { Row, RowMain, RowTool } from './row'
import { PhaseDot, SubagentMark } from './status'
import { SubagentRows } from './subagent-rows'
import type { FoldedSubagents } from './use-folded-subagents'
import type { SidebarActions } from './use-sidebar-actions'

type Props = {
  session: SessionView
  project: ProjectView
  /** The route on screen, if it belongs to this conversation. */
  current?: ConversationRoute
  folds: FoldedSubagents
  onOpen: () => void
  onOpenSubagent: (id: string) => void
  onSetPm?: SidebarActions['setPm']
  onRemove: () => void
}

/** A conversation with its running sub-agents, or with all of them while it is on screen. */
export const ConversationRow = ({
  session,
  project,
  current,
  folds,
  onOpen,
  onOpenSubagent,
  onSetPm,
  onRemove,
}: Props) => {
  const { key, title, provider } = session
  const running = session.subagents.filter(({ status }) => status === 'running')
  const subagents = current ? session.subagents : running
  const foldable = subagents.length > 0
  const folded = foldable && folds.folded.has(key) && current?.kind !== 'subagent'
  const onScreen = current?.kind === 'session'
  const isPm = project.pmSessionKey === key
  const fold = () => folds.toggle(key)
  const foldLabel = folded ? UI.unfoldSubagents(title) : UI.foldSubagents(title)
  return (
    <>
      <Row>
        <RowMain
          current={onScreen}
          aria-expanded={foldable ? !folded : undefined}
          {...panelDragProps({ kind: 'session', key, projectId: project.id, title, project: project.name })}
          onClick={onScreen && foldable ? fold : onOpen}
          className="pl-8.5"
        >
          <span className="flex-1 truncate">{title}</span>
          {isPm && (
            <Badge tone="quiet" {...tooltip(UI.pmBadgeTitle)}>
              {UI.pmBadge}
            </Badge>
          )}
          {provider && provider.id !== 'claude' && (
            <span className="text-xs text-muted-foreground">{PROVIDER_UI.names[provider.id]}</span>
          )}
          {folded && (
            <span className="flex shrink-0 items-center gap-1.5 text-xs text-muted-foreground">
              {UI.subagentsFolded(subagents.length)}
              {running.length > 0 && <SubagentMark status="running" />}
            </span>
          )}
          <PhaseDot s={session} />
        </RowMain>
        {foldable && (
          <button
            type="button"
            aria-label={foldLabel}
            {...tooltip(foldLabel)}
            onClick={fold}
            className="absolute left-3.5 grid size-5 place-items-center rounded-lg text-muted-foreground hover:text-foreground"
          >
            <FoldMark open={!folded} size={12} />
          </button>
        )}
        {onSetPm && (
          <RowTool
            label={isPm ? UI.pmUnset(title) : UI.pmSet(title)}
            aria-pressed={isPm}
            quiet
            onClick={() => onSetPm(project.id, isPm ? null : key)}
          >
            <span className="text-xs font-medium in-aria-pressed:text-accent-text">{UI.pmBadge}</span>
          </RowTool>
        )}
        <RowTool label={UI.removeSession(title)} onClick={onRemove}>
          <TrashIcon size={14} />
        </RowTool>
      </Row>
      {foldable && !folded && (
        <SubagentRows
          session={session}
          list={subagents}
          currentId={current?.kind === 'subagent' ? current.id : undefined}
          onOpen={onOpenSubagent}
        />
      )}
    </>
  )
}
