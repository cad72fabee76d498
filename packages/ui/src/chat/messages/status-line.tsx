import type { MessageMeta } from '@pelmoria/contract'
import SwitchIcon from 'lucide-react/icons/arrow-left-right'
import { Notice, type Tone } from '../../kit'
import { CHAT_COPY } from '../texts'
import type { BlockProps } from './block'

const LABELS: Record<string, string> = {
  switch: CHAT_COPY.noticeSwitch,
  'all-limited': CHAT_COPY.noticeAllLimited,
  quiet: CHAT_COPY.noticeQuiet,
}

const toneOf = ({ failed, kind }: MessageMeta = {}): Tone => {
  if (failed) return 'failed'
  return kind === 'all-limited' ? 'waiting' : 'quiet'
}

/** A message of the system within a conversation. */
export const StatusLine = ({ message }: BlockProps) => {
  const kind = message.meta?.kind ?? ''
  return (
    <Notice
      tone={toneOf(message.meta)}
      role="status"
      aria-label={LABELS[kind] ?? CHAT_COPY.notice}
      className="justify-center text-center text-xs"
    >
      {kind === 'switch' && <SwitchIcon size={14} className="mr-1.5 inline align-text-bottom" />}
      {message.text}
    </Notice>
  )
}
