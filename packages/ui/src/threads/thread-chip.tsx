/*
 * Shows a thread's state as a short coloured word. `COLOURS` is partial on purpose of its type:
 * states it lacks, such as `done` and `slot`, take the muted colour.
 */
import type { ThreadState } from '@pelmoria/contract'
import { classes } from '../kit'
import { THREAD_UI } from './texts'

const COLOURS: Partial<Record<ThreadState, string>> = {
  working: 'text-info',
  waiting: 'text-warning',
  failed: 'text-danger',
}

export const ThreadChip = ({ state }: { state: ThreadState }) => (
  <span className={classes('shrink-0 text-xs font-medium', COLOURS[state] ?? 'text-muted-foreground')}>
    {THREAD_UI.state[state]}
  </span>
)
