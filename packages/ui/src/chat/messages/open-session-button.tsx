import type { ThreadLink } from '@pelmoria/contract'
import { useContext } from 'react'
import { Button, ChevronRightIcon } from '../../kit'
import { UI } from '../../texts'
import { OpenSessionContext } from './open-session-context'

/** Leads to the conversation that a message is about; nothing where none can be opened. */
export const OpenSessionButton = ({ link }: { link?: ThreadLink }) => {
  const open = useContext(OpenSessionContext)
  if (!link || !open) return null
  return (
    <Button
      size="sm"
      aria-label={UI.threads.openOf(link.title)}
      onClick={() => open(link.key, link.projectId)}
    >
      {UI.threads.open}
      <ChevronRightIcon size={14} />
    </Button>
  )
}
