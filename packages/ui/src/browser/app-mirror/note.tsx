import type { ShellAppMirror } from '@pelmoria/contract'
import type { ReactNode } from 'react'
import { Button, MonitorIcon } from '../../kit'
import { APP_COPY } from './texts'

interface Props {
  title: string
  body?: string
  /** Buttons below the text. */
  children?: ReactNode
}

export const Note = ({ title, body, children }: Props) => (
  <div
    role="status"
    className="flex min-h-0 flex-1 flex-col items-center justify-center-safe gap-2 overflow-y-auto p-6 text-center text-sm break-keep text-muted-foreground *:shrink-0"
  >
    <MonitorIcon size={28} />
    <h3 className="font-semibold text-foreground">{title}</h3>
    {body && <p className="max-w-80 wrap-anywhere">{body}</p>}
    {children && <div className="mt-2 flex flex-wrap justify-center gap-2">{children}</div>}
  </div>
)

interface PermissionProps {
  mirror: ShellAppMirror
  /** Called after the system's settings were opened, or could not be opened. */
  onAsked?(): void
  onRecheck(): void
}

export const PermissionNote = ({ mirror, onAsked = () => {}, onRecheck }: PermissionProps) => (
  <Note title={APP_COPY.needScreen} body={`${APP_COPY.needScreenBody} ${APP_COPY.needScreenName}`}>
    <Button variant="primary" onClick={() => mirror.settings().then(onAsked, onAsked)}>
      {APP_COPY.allow}
    </Button>
    <Button onClick={() => onRecheck()}>{APP_COPY.recheck}</Button>
  </Note>
)
