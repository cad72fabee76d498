/** Shows the workflows of a conversation. Returns false if the panel belongs to another conversation. */
type Opener = (sessionKey: string) => boolean

const openers = new Set<Opener>()

/** Registers a panel that shows workflows beside a chat. Returns the unsubscribe function. */
export const onOpenWorkflows = (opener: Opener): (() => void) => {
  openers.add(opener)
  return () => {
    openers.delete(opener)
  }
}

/** Shows the workflows in a panel beside the chat. Returns false if there is none for this conversation. */
export const openWorkflows = (sessionKey: string): boolean => [...openers].some((open) => open(sessionKey))
