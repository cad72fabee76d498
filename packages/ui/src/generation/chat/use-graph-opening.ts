import type { GraphEntry } from '@pelmoria/contract'
import { useRef } from 'react'
import { useSubscription } from '../../kit'
import type { OpenTab, RailProps } from '../../rail'
import { isVideoGraph } from '../is-video-graph'

type App = 'image' | 'video'

const appOf = (entry: GraphEntry | undefined): App => (isVideoGraph(entry?.graph) ? 'video' : 'image')

const changedLast = (graphs: readonly GraphEntry[]) =>
  graphs.toSorted((one, other) => other.updatedAt - one.updatedAt)[0]

/** Opens an app's tab when one of its graphs has changed or begins to run. */
export const useGraphOpening = ({ client, chat }: RailProps, app: App, open: OpenTab): void => {
  const { key } = chat.state
  const { shown, list } = chat.graphs
  const seenRuns = useRef(new Set<string>())

  const listens = shown[app] && key !== null
  useSubscription(listens ? client.onEvent : undefined, async (event) => {
    if (event.type === 'image.changed' && event.sessionKey === key) {
      await list.reload()
      const { available, graphs } = list.state
      if (available && graphs.length === 0) return // the event is about a picture that a document uses
      if (appOf(available ? changedLast(graphs) : undefined) === app) open('popped-out')
    }
    if (event.type === 'image.run' && event.sessionKey === key && event.run.status === 'running') {
      const { id, graph } = event.run
      // Every step of a run sends an event, and the person may have closed the tab since the first.
      if (seenRuns.current.has(id)) return
      seenRuns.current.add(id)
      const findGraph = () => list.state.graphs.find(({ name }) => name === graph)
      if (!findGraph()) await list.reload()
      if (appOf(findGraph()) === app) open('popped-out')
    }
  })
}
