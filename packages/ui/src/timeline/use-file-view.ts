import type { EngineClient, ResultEntry, Timeline, WorkFile } from '@pelmoria/contract'
import { useEffect, useLayoutEffect, useMemo, useState } from 'react'
import { usePageStore, useSubscription, useTimeout, useWindowEvent } from '../kit'
import { Playhead, useAdvancePlayhead } from './desk/playhead'
import { TimelineDesk } from './desk/timeline-desk'
import { MediaStore } from './media/media-store'
import { PeaksStore } from './media/peaks-store'

/** How long clips stay highlighted after someone else has changed them. */
const HIGHLIGHT_MS = 2000

export interface FileViewProps {
  client: EngineClient
  sessionKey: string
  file: WorkFile
  /** Lists the files again. */
  reload: () => void
  /** The results of the conversation's generation graphs. */
  results: readonly ResultEntry[]
  /**
   * Resolves to an address of a generated file. Used only if the PC's application is too old to offer a timeline's
   * media.
   */
  load: (file: string) => Promise<string>
  onOldPc: () => void
}

/** The state of one timeline's view, kept in sync with the file and the play head. */
export const useFileView = ({ client, sessionKey, file, reload, results, load, onOldPc }: FileViewProps) => {
  const [stores] = useState(() => {
    const desk = TimelineDesk.forFile({ client, sessionKey, reload, onOldPc }, file)
    const place = { client, sessionKey, name: file.name, load }
    const playhead = new Playhead(() => desk.shown)
    return { desk, playhead, media: new MediaStore(place), peaks: new PeaksStore(place) }
  })
  const { desk, playhead, media, peaks } = stores
  const { lit } = usePageStore(desk)
  const { shown, sources } = desk
  useAdvancePlayhead(playhead)
  useLayoutEffect(() => desk.updateFile(file), [desk, file])
  useEffect(() => desk.open(), [desk])
  useEffect(() => media.open(), [media])
  useEffect(() => peaks.open(), [peaks])

  useSubscription(client.onEvent, (event) => {
    if (event.type === 'turn.started' && event.sessionKey === sessionKey) desk.beginTurn()
    // The agent may have replaced a media file without changing the timeline.
    if (event.type === 'turn.ended' && event.sessionKey === sessionKey) desk.requestCheck()
  })
  // The person may have replaced a media file in another program.
  useWindowEvent('focus', () => desk.requestCheck())

  // A clip may refer to a result that has only now been generated.
  const generatedFiles = results.map((result) => result.file).join('\n')
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked again for each new result
  useEffect(() => void desk.requestCheck(), [desk, generatedFiles])

  useEffect(() => {
    if (!shown) return
    const loadNear = () => media.loadNear(shown, sources, playhead.state.time)
    loadNear()
    return playhead.subscribe(loadNear)
  }, [media, playhead, shown, sources])

  useTimeout(desk.clearHighlights, HIGHLIGHT_MS, lit.size > 0 && lit)

  const posters = useMemo(() => postersOf(shown?.media, results), [shown?.media, results])
  return { ...stores, posters }
}

/** Small pictures of generated media, in base64, by their names in the timeline. */
const postersOf = (
  media: Timeline['media'] = {},
  results: readonly ResultEntry[],
): ReadonlyMap<string, string> =>
  new Map(
    Object.entries(media).flatMap(([name, entry]): [string, string][] => {
      if (!('graph' in entry)) return []
      const shown = results.find(
        ({ graph, nodeId, preview }) => preview && graph === entry.graph && nodeId === entry.node,
      )
      return shown?.preview ? [[name, shown.preview]] : []
    }),
  )
