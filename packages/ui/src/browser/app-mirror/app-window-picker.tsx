import type { MirrorStatus, MirrorWindow, ShellAppMirror } from '@pelmoria/contract'
import { useCallback, useEffect, useState } from 'react'
import { EmptyState, IconButton, LoadingState, MonitorIcon, ReloadIcon, rovingList } from '../../kit'
import { Note, PermissionNote } from './note'
import { APP_COPY } from './texts'

const UNSUPPORTED: MirrorStatus = { supported: false, screen: 'unknown', input: false }

interface Props {
  mirror: ShellAppMirror
  /** Whether the system refused to capture a window. */
  refused: boolean
  onRecheck(): void
  onChoose(window: MirrorWindow): void
}

export const AppWindowPicker = ({ mirror, refused, onRecheck, onChoose }: Props) => {
  const [status, setStatus] = useState<MirrorStatus>()
  const [windows, setWindows] = useState<MirrorWindow[]>()
  const reload = useCallback(() => {
    mirror.status().then(setStatus, () => setStatus(UNSUPPORTED))
    mirror.windows().then(setWindows, () => setWindows([]))
  }, [mirror])
  useEffect(reload, [reload])

  if (!status) return null
  if (!status.supported) return <Note title={APP_COPY.unsupported} />
  if (status.screen !== 'granted' || refused) {
    const recheck = () => {
      onRecheck()
      reload()
    }
    return <PermissionNote mirror={mirror} onAsked={reload} onRecheck={recheck} />
  }
  return (
    <div className="flex min-h-0 flex-1 flex-col text-sm">
      <div className="flex items-start gap-2 pr-3 pb-3 pl-5">
        <div className="min-w-0 flex-1 pt-1.5">
          <h3 className="font-semibold">{APP_COPY.pickTitle}</h3>
          <p className="mt-1 break-keep text-muted-foreground">{APP_COPY.pickBody}</p>
        </div>
        <IconButton label={APP_COPY.refresh} onClick={reload}>
          <ReloadIcon size={16} />
        </IconButton>
      </div>
      {!windows && <LoadingState />}
      {windows?.length === 0 && (
        <EmptyState action={!status.input && <p>{APP_COPY.noInput}</p>}>{APP_COPY.none}</EmptyState>
      )}
      <ul ref={rovingList} aria-label={APP_COPY.pickTitle} className="min-h-0 overflow-y-auto px-2 py-1">
        {windows?.map((window) => (
          <li key={window.id}>
            <button
              type="button"
              onClick={() => onChoose(window)}
              className="flex w-full items-center gap-3 rounded-xl px-3 py-2 text-left hover:bg-muted"
            >
              <MonitorIcon size={16} className="shrink-0 text-muted-foreground" />
              <span className="min-w-0 *:block *:truncate">
                <span className="font-medium">{window.app}</span>
                {window.title && <span className="text-xs text-muted-foreground">{window.title}</span>}
              </span>
            </button>
          </li>
        ))}
      </ul>
    </div>
  )
}
