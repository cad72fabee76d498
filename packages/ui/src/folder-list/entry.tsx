import type { ShellFolderList } from '@pelmoria/contract'
import { useEffect, useState } from 'react'
import { lazyComponent } from '../kit'

const FolderDialog = lazyComponent(async () => (await import('./folder-dialog')).FolderDialog)

/** Shows our own folder chooser when the desktop has none and requests it. */
export const FolderListLayer = ({ folders }: { folders: ShellFolderList }) => {
  const [start, setStart] = useState<string | null>(null)
  useEffect(() => folders.onAsk(setStart), [folders])
  if (start === null) return null

  const answer = (path: string | null) => {
    setStart(null)
    folders.answer(path)
  }
  return <FolderDialog folders={folders} start={start} onAnswer={answer} />
}
