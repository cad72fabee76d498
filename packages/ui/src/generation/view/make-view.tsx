/*
 * Renders one graph of a conversation from the state that GraphDesk holds. The desk supplies the
 * shown graph, the selection and any refusals; edits and remakes from the inspector go back to it
 * as calls, and its new state comes down again as props. Full mode adds the diagram, the inspector
 * and, in the video app, the move to a timeline. Results mode keeps the toolbar, status lines,
 * results and run log.
 */
import type { DesktopShell, EngineClient, ImageModelView } from '@pelmoria/contract'
import { olderPc } from '../../client/older-pc'
import { useAnswer } from '../../client/use-answer'
import { EmptyState, FailedState, LoadingState, lazyComponent, ScrollArea } from '../../kit'
import type { WorkList } from '../../work-files/use-work'
import type { ImageWork } from '../list/use-image'
import { callsModel } from '../node/model-choice'
import { NodeInspector } from '../node/node-inspector'
import { RunLog } from '../results/run-log'
import { ShotList } from '../story/shot-list'
import { hasShots } from '../story/shots'
import { IMG, VID } from '../texts'
import { isTouchable } from '../touch/touch-edit'
import type { GraphDesk } from './graph-desk'
import { MoveToTimeline } from './move-to-timeline'
import { Results } from './results'
import { StatusLines } from './status-lines'
import { Toolbar } from './toolbar'
import { useQuote } from './use-quote'
import { useRunPlace } from './use-run-place'

/**
 * Both canvases load through a dynamic import, which keeps their code out of this module's own
 * bundle. They are created at module level so that their component identity stays the same between
 * renders.
 */
const GraphCanvas = lazyComponent(async () => (await import('../graph-canvas/graph-canvas')).GraphCanvas)
const TouchCanvas = lazyComponent(async () => (await import('../touch/touch-canvas')).TouchCanvas)

export type ViewId = 'make' | 'edit'

/** "results" is for screens without room to edit. */
export type Mode = 'full' | 'results'

/**
 * What ImageView passes to whichever view is chosen. It creates the desk, the timelines and onView
 * itself; the rest comes from the host.
 */
export interface ViewProps {
  client: EngineClient
  /**
   * Without a shell, the results offer no sharing in rooms, even in full mode.
   */
  shell?: DesktopShell
  sessionKey: string
  work: ImageWork
  desk: GraphDesk
  mode: Mode
  /** The conversation's timelines. Only the video app loads them. */
  timelines: WorkList
  /** Switches to another view. */
  onView: (id: ViewId) => void
}

/**
 * One shared array, so that the models prop keeps its identity between renders while there is no
 * answer.
 */
const NO_MODELS: ImageModelView[] = []

/** One graph: its diagram, the price of a run, and the results. */
export const MakeView = ({ client, shell, sessionKey, work, desk, mode, timelines, onView }: ViewProps) => {
  const editable = mode === 'full'
  const { app, shown } = desk
  const { name, graph, entry, run, liveRun } = shown
  // These hooks must stay above the early returns below, since React needs the same hook calls on
  // every render.
  const place = useRunPlace(client)
  const quote = useQuote(client, sessionKey, shown, place.on, desk.state.refusals)
  // Only the inspector and the timeline button use the models, and neither appears in results
  // mode, so null is passed there instead of a request.
  const models = useAnswer(client, 'image.models', editable ? {} : null).answer?.models ?? NO_MODELS

  // No name means neither a draft nor a graph to show. The order matters: the empty text may
  // appear only once loading has ended and the work is available, and the last two lines handle
  // work that is unavailable.
  if (name === undefined) {
    if (!work.loaded) return <LoadingState />
    if (work.available) return <EmptyState>{app === 'video' ? VID.empty : IMG.empty}</EmptyState>
    if (olderPc(work.error)) return <EmptyState>{IMG.oldPc}</EmptyState>
    return <FailedState onRetry={work.list.reload}>{(work.error as Error).message}</FailedState>
  }

  // Looked up in the graph on screen, so a selected id that is no longer in it gives undefined and
  // the inspector disappears.
  const selected = editable ? graph?.nodes.find(({ id }) => id === desk.state.selected) : undefined
  // The keys below remount the scroll area for another graph and the inspector for another node,
  // so local state does not carry over. Remaking is withheld while a run is live.
  return (
    <>
      <div className="flex shrink-0 flex-col gap-2 px-4 pb-3">
        <Toolbar desk={desk} shown={shown} quote={quote} place={place} editable={editable}>
          {editable && app === 'video' && graph && (
            <MoveToTimeline {...{ client, sessionKey, desk, graph, name, models, timelines, onView }} />
          )}
        </Toolbar>
        <StatusLines desk={desk} shown={shown} quote={quote} work={work} />
      </div>
      <ScrollArea data-rail-end key={name} label={name} className="@container min-h-0 flex-1 border-t">
        {editable && graph && (
          <div className="h-75 border-b bg-ground">
            <GraphCanvas graph={graph} run={run} selected={selected?.id} onSelect={desk.select} />
          </div>
        )}
        <div className="flex flex-col gap-5 p-4">
          {graph && selected && (
            <div key={selected.id} className="grid gap-x-8 gap-y-5 @3xl:grid-cols-2">
              <NodeInspector
                node={selected}
                graph={graph}
                models={models}
                run={run}
                onChange={(change) => desk.edit(selected.id, change)}
                onRemake={
                  callsModel(selected.kind) && !liveRun
                    ? () => desk.run(place.on, { force: [selected.id] })
                    : undefined
                }
              />
              {isTouchable(selected) && (
                <TouchCanvas
                  client={client}
                  sessionKey={sessionKey}
                  shown={{ name, graph, run }}
                  version={entry?.updatedAt ?? 0}
                  node={selected}
                  onParams={(params) => desk.edit(selected.id, (node) => ({ ...node, params }))}
                />
              )}
            </div>
          )}
          {app === 'video' && graph && hasShots(graph) && (
            <ShotList
              graph={graph}
              results={shown.results}
              editable={editable}
              onEdit={(id, params) => desk.edit(id, (node) => ({ ...node, params }))}
            />
          )}
          <Results desk={desk} shown={shown} canShare={editable && shell !== undefined} />
          <RunLog runs={shown.runs} />
        </div>
      </ScrollArea>
    </>
  )
}
