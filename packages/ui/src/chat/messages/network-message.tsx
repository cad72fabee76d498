import { UsersIcon } from '../../kit'
import { CHAT_COPY } from '../texts'
import { anchorOf } from './anchor'
import type { BlockProps } from './block'

/** What a teammate's computer said. It stays plain text, since someone else wrote it. */
export const NetworkMessage = ({ message: { id, text, meta } }: BlockProps) => (
  <div id={anchorOf(id)} className="flex max-w-3/4 flex-col items-start gap-1.5 self-start wrap-anywhere">
    <p className="flex items-center gap-1.5 text-xs text-muted-foreground">
      <UsersIcon size={14} className="shrink-0" />
      {CHAT_COPY.messageFrom(meta?.from ?? '')}
    </p>
    <p className="rounded-2xl border px-4 py-2.5 whitespace-pre-wrap">{text}</p>
  </div>
)
