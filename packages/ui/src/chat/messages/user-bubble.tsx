import { anchorOf } from './anchor'
import type { BlockProps } from './block'

export const UserBubble = ({ message }: BlockProps) => (
  <div
    id={anchorOf(message.id)}
    className="max-w-3/4 self-end rounded-2xl bg-muted px-4 py-2.5 leading-relaxed wrap-anywhere whitespace-pre-wrap"
  >
    {message.text}
  </div>
)
