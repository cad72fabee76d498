import type { EngineClient, SessionView } from '@pelmoria/contract'

/** What every control beside the message box gets. */
export interface ControlProps {
  client: EngineClient
  view: SessionView
  /** Shows what went wrong; null takes it away again. */
  onProblem: (text: string | null) => void
}

/** What the engine said, or the words for it when it said nothing. */
export const reasonOf = (error: unknown, otherwise: string): string =>
  (error instanceof Error && error.message) || otherwise
