import { useContext } from 'react'
import { lazyComponent } from '../../kit'
import { AttachmentContext } from './attachment-context'

const OldDecisions = lazyComponent(async () => (await import('../../decisions/old-decisions')).OldDecisions)

/** The long-waiting decisions under a morning card; nothing where the messages cannot reach the engine. */
export const DecisionButtons = ({ ids }: { ids: readonly string[] }) => {
  const client = useContext(AttachmentContext)
  return client && <OldDecisions client={client} ids={ids} />
}
