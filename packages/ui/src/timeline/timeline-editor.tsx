import type { DesktopShell, EngineClient, ResultEntry } from '@pelmoria/contract'
import { useRef, useState } from 'react'
import { EmptyState, LoadingState } from '../kit'
import { useNewestFile } from '../work-files/use-newest-file'
import type { WorkList } from '../work-files/use-work'
import { FileView } from './file-view'
import { TL } from './texts'

interface Props {
  client: EngineClient
  shell?: DesktopShell
  sessionKey: string
  /** The conversation's timelines. */
  work: WorkList
  results: readonly ResultEntry[]
  /** If false, the person can watch and export, but not change the file. */
  editable: boolean
  /** Resolves to an address at which the page can play a generated file. */
  load: (file: string) => Promise<string>
}

/** The timelines of one conversation. Shows the one that the person has picked, or else the one changed last. */
export const TimelineEditor = ({ work, ...host }: Props) => {
  const [picked, pick] = useState<string>()
  const [oldPc, setOldPc] = useState(false)
  const files = work.files.toSorted((one, other) => other.updatedAt - one.updatedAt)
  const editor = useRef<HTMLElement>(null)
  // Another timeline does not replace the one in which the person works, since its undo steps would be lost. In a
  // separate window the editor still has the focus while the person writes in the chat, so there check the window's
  // focus too.
  const newest = useNewestFile(work.files, () => {
    const { current: screen } = editor
    if (!screen?.contains(document.activeElement)) return false
    return document.hasFocus() || screen.closest('[data-rail-tab]') !== null
  })
  const file = files.find(({ name }) => name === picked) ?? newest
  if (oldPc || !work.available) return <EmptyState>{TL.oldPc}</EmptyState>
  if (!file) return work.loaded ? <EmptyState>{TL.empty}</EmptyState> : <LoadingState />
  return (
    <FileView
      key={`${host.sessionKey}\n${file.name}`}
      {...host}
      ref={editor}
      file={file}
      files={files}
      picked={file.name === picked}
      reload={work.reload}
      onPick={pick}
      onOldPc={() => setOldPc(true)}
    />
  )
}
