/*
 * Lets the person choose an action and its arguments for one agent, then hands both to `onOrder`.
 * The choices are stored as picked, and each render derives the valid action and arguments from
 * them through `argsFor`. The keys of that result decide which selects appear, so an action
 * without arguments shows none.
 */
import {
  DISPATCH_ACTIONS,
  type DispatchAction,
  type DispatchAgent,
  dispatchActionLabel,
} from '@pelmoria/contract'
import { useState } from 'react'
import { Button, fieldClass } from '../kit'
import { argsFor, type OrderArgs, type Picks } from './order-args'
import { DISPATCH_UI as UI } from './texts'

interface Options {
  label: string
  values: readonly string[]
  show?: (value: string) => string
}

/**
 * The selects for all possible arguments, keyed like `Picks`, so a new argument there does not
 * compile until it has options here. The values for `count` and `lines` must include the defaults
 * in `argsFor`, 10 and 50, or the select could not show them.
 */
const optionsOf = ({ choices }: DispatchAgent): Record<keyof Picks, Options> => ({
  host: { label: UI.host, values: choices.hosts },
  name: { label: UI.service, values: choices.services },
  app: { label: UI.app, values: choices.apps },
  log: { label: UI.log, values: Object.keys(UI.logs), show: (log) => UI.logs[log as keyof typeof UI.logs] },
  count: { label: UI.count, values: ['5', '10', '20', '50'], show: UI.countOf },
  lines: { label: UI.lines, values: ['20', '50', '100', '200'], show: UI.linesOf },
})

/** Names what the remote PC's allow list lacks for this action. */
const missingKind = (action: DispatchAction): string => {
  // Called only when `argsFor` gives null, which can happen for three actions. After the first two
  // checks, `app.logs` is the one that remains.
  if (action === 'network.check') return UI.host
  return action === 'services.status' ? UI.service : dispatchActionLabel('app.logs')
}

type ChoiceProps = Options & { value: string | number; onChange: (value: string) => void }

const Choice = ({ label, values, show = String, value, onChange }: ChoiceProps) => (
  <select
    aria-label={label}
    value={value}
    onChange={(event) => onChange(event.target.value)}
    className={fieldClass('w-auto max-w-48')}
  >
    {values.map((one) => (
      <option key={one} value={one}>
        {show(one)}
      </option>
    ))}
  </select>
)

type Props = {
  agent: DispatchAgent
  busy: boolean
  onOrder: (action: DispatchAction, args: OrderArgs) => void
}

export const OrderPicker = ({ agent, busy, onOrder }: Props) => {
  const [chosen, setChosen] = useState<string>()
  const [picks, setPicks] = useState<Picks>({})
  const offered = DISPATCH_ACTIONS.filter((action) => agent.actions.includes(action))
  // A chosen action that the agent no longer offers gives way to the first one offered. If it
  // offers none, `system.summary` stands in and is the only option.
  const action = offered.find((one) => one === chosen) ?? offered[0] ?? 'system.summary'
  // Null disables the button and shows what is missing. For `app.logs` with "100" picked, `lines`
  // becomes the number 100, and the select matches it to the option "100".
  const args = argsFor(action, agent, picks)
  const options = optionsOf(agent)
  return (
    <>
      <Choice
        label={UI.pick}
        values={offered.length > 0 ? offered : [action]}
        show={dispatchActionLabel}
        value={action}
        onChange={setChosen}
      />
      {Object.entries(args ?? {}).map(([name, value]) => (
        <Choice
          key={name}
          {...options[name as keyof Picks]}
          value={value}
          onChange={(picked) => setPicks({ ...picks, [name]: picked })}
        />
      ))}
      <Button disabled={!args} aria-disabled={busy} onClick={() => args && onOrder(action, args)}>
        {UI.diagnose}
      </Button>
      {!args && <span className="text-xs text-muted-foreground">{UI.needsName(missingKind(action))}</span>}
    </>
  )
}
