/** Shows the workflows of a conversation and answers true, unless it shows another conversation. */
type Opener = (sessionKey: string) => boolean

const openers = new Set<Opener>()

/** Whatever can show workflows beside a chat offers it here; the answer takes the offer back. */
export const onOpenWorkflows = (opener: Opener): (() => void) => {
  openers.add(opener)
  return () => {
    openers.delete(opener)
  }
}

/** False when nothing on the page shows them. */
export const openWorkflows = (sessionKey: string): boolean => [...openers].some((open) => open(sessionKey))
