import type { DesktopShell, EngineClient, ResultEntry } from '@pelmoria/contract'
import { useState } from 'react'
import { EmptyState, LoadingState } from '../kit'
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
  /** Without it the person can watch and export, but not change the file. */
  editable: boolean
  /** Gives a generated file as an address that the page can play. */
  load: (file: string) => Promise<string>
}

/** The timelines of one conversation: the one that the person has picked, or else the one changed last. */
export const TimelineEditor = ({ work, ...host }: Props) => {
  const [picked, pick] = useState<string>()
  const [oldPc, setOldPc] = useState(false)
  const files = work.files.toSorted((one, other) => other.updatedAt - one.updatedAt)
  const file = files.find(({ name }) => name === picked) ?? files[0]
  // A PC that has listed timelines knows them; it only did not answer this time.
  if (oldPc || (!work.available && !file)) return <EmptyState>{TL.oldPc}</EmptyState>
  if (!file) return work.loaded ? <EmptyState>{TL.empty}</EmptyState> : <LoadingState />
  return (
    <FileView
      key={`${host.sessionKey}\n${file.name}`}
      {...host}
      file={file}
      files={files}
      picked={file.name === picked}
      reload={work.reload}
      onPick={pick}
      onOldPc={() => setOldPc(true)}
    />
  )
}
