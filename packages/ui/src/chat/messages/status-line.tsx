import SwitchIcon from 'lucide-react/icons/arrow-left-right'
import { CHAT_COPY } from '../texts'
import type { BlockProps } from './block'

const LABELS: Record<string, string> = {
  switch: CHAT_COPY.noticeSwitch,
  'all-limited': CHAT_COPY.noticeAllLimited,
  quiet: CHAT_COPY.noticeQuiet,
}

/** What the system has to say within a conversation. */
export const StatusLine = ({ message }: BlockProps) => {
  const kind = message.meta?.kind ?? ''
  return (
    <div
      role="status"
      aria-label={LABELS[kind] ?? CHAT_COPY.notice}
      className="flex items-center justify-center gap-1.5 text-center text-xs text-muted-foreground"
    >
      {kind === 'switch' && <SwitchIcon size={14} />}
      {message.text}
    </div>
  )
}
