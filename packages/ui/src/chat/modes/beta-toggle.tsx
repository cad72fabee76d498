import { useChange } from '../../client/use-change'
import { Button, classes, Hint } from '../../kit'
import { type ControlProps, reasonOf } from '../control-props'
import { LIT } from './mode-button'
import { BETA_UI } from './texts'

/**
 * Makes this a beta conversation, which logs the AI and model of each thread that it starts. Possible only until it has
 * begun.
 */
export const BetaToggle = ({ client, view, onProblem }: ControlProps) => {
  const { busy, change } = useChange(onProblem, (error) => reasonOf(error, BETA_UI.failed))
  const { key, beta } = view
  if (!beta) return null
  const { on, locked } = beta
  if (locked) {
    return (
      on && (
        <Hint
          text={BETA_UI.locked}
          className={classes('rounded-full px-2.5 py-1.5 text-xs font-medium', LIT)}
        >
          {BETA_UI.label}
        </Hint>
      )
    )
  }
  return (
    <Button
      variant="ghost"
      size="sm"
      role="switch"
      aria-checked={on}
      title={on ? BETA_UI.on : BETA_UI.off}
      className={classes(on && LIT)}
      aria-disabled={busy}
      onClick={() => change(() => client.call('session.setBeta', { key, on: !on }))}
    >
      {BETA_UI.label}
    </Button>
  )
}
