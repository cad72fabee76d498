import type { EngineClient, SessionView } from '@pelmoria/contract'

/** What every control beside the message box gets. */
export interface ControlProps {
  client: EngineClient
  view: SessionView
  /** Shows a problem; null removes it. */
  onProblem: (text: string | null) => void
}

/** The error's message, or the given text if it has none. */
export const reasonOf = (error: unknown, otherwise: string): string =>
  (error instanceof Error && error.message) || otherwise
