import type { WorkFile } from '@pelmoria/contract'
import { useLayoutEffect, useState } from 'react'

/** The file changed last. While the person uses the one on screen (`isInUse`), another does not replace it. */
export const useNewestFile = (files: readonly WorkFile[], isInUse: () => boolean): WorkFile | undefined => {
  const [shown, show] = useState<string>()
  const newest = files.reduce<WorkFile | undefined>(
    (newest, file) => (newest && newest.updatedAt >= file.updatedAt ? newest : file),
    undefined,
  )
  // biome-ignore lint/correctness/useExhaustiveDependencies: each listing counts
  useLayoutEffect(() => {
    if (!isInUse()) show(newest?.name)
  }, [files])
  return files.find(({ name }) => name === shown) ?? newest
}
