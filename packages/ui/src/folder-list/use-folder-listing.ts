import type { FolderListing, ShellFolderList } from '@pelmoria/contract'
import { useEffect, useEffectEvent, useRef, useState } from 'react'

/** The listing of the current folder. If another one cannot be opened, this shows why and keeps the current one. */
export const useFolderListing = (folders: ShellFolderList, start: string) => {
  const [listing, setListing] = useState<FolderListing>()
  /** The text in the path field. */
  const [typed, setTyped] = useState(start)
  const [problem, setProblem] = useState<string>()
  const lastStep = useRef(0)

  /** Resolves with the listing, or with undefined if opening failed or a later call has begun. */
  const open = async (path: string | Promise<string>): Promise<FolderListing | undefined> => {
    const step = ++lastStep.current
    try {
      const opened = await folders.list(await path)
      if (step !== lastStep.current) return undefined
      setListing(opened)
      setTyped(opened.path)
      setProblem(undefined)
      return opened
    } catch (error) {
      if (step === lastStep.current) setProblem((error as Error).message)
      return undefined
    }
  }

  const openStart = useEffectEvent(() => void open(start))
  useEffect(() => openStart(), [])

  return { listing, typed, setTyped, problem, open }
}
