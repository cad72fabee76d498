import { lacks } from '../lacks'
import { ContextChip } from './context-chip'
import { type FreshStartOptions, useFreshStart } from './use-fresh-start'

/** Shows how long the open conversation has grown, with the ways to continue in a new one. */
export const ConversationLength = (options: FreshStartOptions) => {
  const { view } = options
  return (
    <ContextChip
      {...useFreshStart(options)}
      tokens={view.contextTokens}
      handoff={view.handoff}
      noHandoff={lacks(view, 'handoff')}
    />
  )
}
