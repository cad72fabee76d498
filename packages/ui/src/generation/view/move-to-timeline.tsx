import {
  type EngineClient,
  type FlowGraph,
  type ImageModelView,
  serializeTimeline,
  type Timeline,
} from '@pelmoria/contract'
import { Button } from '../../kit'
import { timelineOf } from '../../timeline/from-graph/final-cut'
import { fitToSources } from '../../timeline/from-graph/fit-to-sources'
import { newTimelineName, timelineFromCut } from '../../timeline/from-graph/new-timeline'
import { TL } from '../../timeline/texts'
import type { WorkList } from '../../work-files/use-work'
import type { GraphDesk } from './graph-desk'

interface Props {
  client: EngineClient
  sessionKey: string
  desk: GraphDesk
  graph: FlowGraph
  /** The graph's name. */
  name: string
  models: readonly ImageModelView[]
  timelines: WorkList
  onView: (id: 'make' | 'edit') => void
}

/**
 * A button that turns a graph's film into a timeline. Renders nothing if the graph has no film, or has unsaved changes.
 */
export const MoveToTimeline = ({
  client,
  sessionKey,
  desk,
  graph,
  name,
  models,
  timelines,
  onView,
}: Props) => {
  const cut = timelines.available ? timelineOf(graph, models) : null
  if (!cut || desk.state.draft) return null

  const toTimeline = () =>
    desk.act(async () => {
      const timeline = timelineFromCut(cut, name)
      if (!timeline) return desk.say(TL.cannotMove, 'failed')
      // Stay in this view until both saves are done. The new file would otherwise open the editor, which would take the
      // second save for somebody else's change.
      onView('make')
      const taken = timelines.files.map((file) => file.name)
      const file = await saveNewTimeline(client, sessionKey, timeline, name, taken)
      await timelines.reload()
      onView('edit')
      desk.say(TL.moved(file))
    })
  return (
    <Button title={TL.toTimelineHint} disabled={desk.state.busy} onClick={toTimeline}>
      {TL.toTimeline}
    </Button>
  )
}

/** Resolves to the name of the new file. */
const saveNewTimeline = async (
  client: EngineClient,
  sessionKey: string,
  timeline: Timeline,
  graphName: string,
  taken: readonly string[],
): Promise<string> => {
  const { call } = client
  const name = newTimelineName(graphName, taken)
  const place = { sessionKey, kind: 'timeline', name } as const
  const { file, conflict } = await call('work.save', { ...place, text: serializeTimeline(timeline) })
  // The name is taken by an old file that the list does not contain.
  if (conflict) return saveNewTimeline(client, sessionKey, timeline, graphName, [...taken, name])

  const check = await call('timeline.check', { sessionKey, name }).catch(() => undefined)
  const fitted = check ? fitToSources(timeline, check.sources) : timeline
  if (fitted !== timeline)
    await call('work.save', { ...place, text: serializeTimeline(fitted), base: file.updatedAt })
  return name
}
