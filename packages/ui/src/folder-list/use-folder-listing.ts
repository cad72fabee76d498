import type { FolderListing, ShellFolderList } from '@pelmoria/contract'
import { useEffect, useEffectEvent, useRef, useState } from 'react'

/** The folder that is looked at. A step that fails says why and leaves the last one in place. */
export const useFolderListing = (folders: ShellFolderList, start: string) => {
  const [listing, setListing] = useState<FolderListing>()
  /** What stands in the path field. */
  const [typed, setTyped] = useState(start)
  const [problem, setProblem] = useState<string>()
  const lastStep = useRef(0)

  /** Gives the folder, unless the step failed or a later one has begun. */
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

  const begin = useEffectEvent(() => void open(start))
  useEffect(() => begin(), [])

  return { listing, typed, setTyped, problem, open }
}
