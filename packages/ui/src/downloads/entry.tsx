import type { DesktopShell } from '@pelmoria/contract'
import { useEffect } from 'react'
import { Button, Notice, useTemporary } from '../kit'

const SHOWN_MS = 6000

const COPY = {
  saved: (name: string) => `다운로드 폴더에 저장했어요 · ${name}`,
  show: '폴더에서 보기',
} as const

type Props = { shell: Pick<DesktopShell, 'downloads' | 'showInFolder'> }

/** Briefly shows which file was saved, in whichever window the person is. */
export const SavedFileLayer = ({ shell }: Props) => {
  const [path, show] = useTemporary<string>(SHOWN_MS)
  useEffect(() => shell.downloads.onSaved(show), [shell, show])
  return (
    <div role="status" className="pointer-events-none fixed inset-x-3 top-3 z-50 flex justify-center">
      {path && (
        <div className="pointer-events-auto flex max-w-full items-center gap-2 rounded-2xl border bg-background py-1 pr-1 pl-4 shadow-float">
          <Notice tone="done" role="none" className="min-w-0 wrap-anywhere">
            {COPY.saved(path.replace(/^.*[\\/]/, ''))}
          </Notice>
          <Button variant="ghost" size="sm" onClick={() => shell.showInFolder(path)}>
            {COPY.show}
          </Button>
        </div>
      )}
    </div>
  )
}
