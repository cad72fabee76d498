import type { ThreadLink } from '@pelmoria/contract'
import { useContext } from 'react'
import { Button, ChevronRightIcon } from '../../kit'
import { THREAD_UI } from '../../threads/texts'
import { OpenSessionContext } from './open-session-context'

/** Opens the conversation that a message is about. Renders nothing where none can be opened. */
export const OpenSessionButton = ({ link }: { link?: ThreadLink }) => {
  const open = useContext(OpenSessionContext)
  if (!link || !open) return null
  return (
    <Button
      size="sm"
      aria-label={THREAD_UI.openOf(link.title)}
      onClick={() => open(link.key, link.projectId)}
    >
      {THREAD_UI.open}
      <ChevronRightIcon size={14} />
    </Button>
  )
}
