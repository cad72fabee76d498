/*
 * Reads one view of the agents and orders and draws it as cards for pending agents, a section of
 * agents and a section of orders. Changes go the other way: a control hands an engine call to
 * `run`, which passes it through `useChange` and then reloads the view. The sections therefore
 * never alter the view themselves. `busy` and `problem` belong to the whole screen, so one running
 * change marks the controls of both sections as busy.
 */
import type { DispatchView, EngineClient, PairCode } from '@pelmoria/contract'
import { useState } from 'react'
import { olderPc } from '../client/older-pc'
import { useChange } from '../client/use-change'
import {
  Button,
  ColumnPage,
  Confirm,
  EmptyState,
  LoadingState,
  Notice,
  PageHead,
  type Question,
} from '../kit'
import type { ScreenProps } from '../routes/screen'
import { AgentRow } from './agent-row'
import { OrderPicker } from './order-picker'
import { OrderRow } from './order-row'
import { PairingBox } from './pairing-box'
import { PendingCard } from './pending-card'
import { DISPATCH_UI as UI } from './texts'
import { useDispatchView } from './use-dispatch-view'

const BOX = 'rounded-xl border border-border'

/**
 * What both sections get from `DispatchScreen`. It is built only once a view exists, so the
 * sections need no loading state of their own.
 */
interface SectionProps {
  client: EngineClient
  view: DispatchView
  remote: boolean
  busy: boolean
  run: (call: () => Promise<unknown>) => Promise<void>
}

/**
 * The agents on the person's remote PCs, and their orders. On other devices than the central PC one can only view them
 * and disconnect an agent.
 */
export const DispatchScreen = ({ client, shell }: ScreenProps<'dispatch'>) => {
  // The absence of `shell` is what marks another device. It removes pairing, answering, ordering
  // and settling, while the button that revokes an agent stays.
  const remote = shell === undefined
  const { view, loadError, reload } = useDispatchView(client)
  const [problem, setProblem] = useState<string | null>(null)
  const { busy, change } = useChange(setProblem)
  // The reload waits for the change to finish, so the new view can include its effect. Callers
  // that await `run` wait for the reload as well.
  const run = (call: () => Promise<unknown>) => change(call).then(reload)
  // Undefined until the first view arrives, which hides both sections. It does not depend on
  // `loadError`, so a view that is still held stays on screen below the error notice.
  const section = view && { client, view, remote, busy, run }
  return (
    <ColumnPage label={UI.title}>
      <PageHead title={UI.title} lead={remote ? UI.remoteLead : UI.lead} />
      {!view && !loadError && <LoadingState>{UI.loading}</LoadingState>}
      {loadError && (
        <Notice tone="failed">{remote && olderPc({ message: loadError }) ? UI.olderPc : loadError}</Notice>
      )}
      {problem && <Notice tone="failed">{problem}</Notice>}
      {view?.pending.map((agent) => (
        <PendingCard
          key={agent.id}
          agent={agent}
          busy={busy}
          onAnswer={
            remote
              ? undefined
              : (allow) => run(() => client.call('dispatch.answer', { agent: agent.id, allow }))
          }
        />
      ))}
      {section && <Agents {...section} />}
      {section && <Orders {...section} />}
    </ColumnPage>
  )
}

/**
 * Lists the agents with their controls, and keeps the state that only this section needs: the pair
 * code, its request and the open question.
 */
const Agents = ({ client, view, remote, busy, run }: SectionProps) => {
  const [pairing, setPairing] = useState<PairCode>()
  // Tells a request for a pair code from the other changes, which also set `busy`. The button
  // shows its loading state only while there is no earlier code to display.
  const [adding, setAdding] = useState(false)
  const [question, setQuestion] = useState<Question>()
  const requestPairCode = async () => {
    setAdding(true)
    // The code is stored inside the call given to `run`, so it is set before the view reloads. If
    // the engine call fails, `setPairing` is not reached and the earlier code stays.
    await run(async () => setPairing(await client.call('dispatch.pairCode', {})))
    setAdding(false)
  }
  // Only opens the question. The agent is revoked when `Confirm` runs the stored function.
  const askRevoke = (agent: string, name: string) =>
    setQuestion({
      ...UI.revokeConfirm(name),
      answer: UI.revoke,
      // The inner `run` is the section's prop, not this property, so the call does not recurse.
      run: () => run(() => client.call('dispatch.revoke', { agent })),
    })
  return (
    <section className="flex flex-col gap-2">
      <div className="flex items-center justify-between">
        <h2 className="font-semibold">{UI.agents}</h2>
        {!remote && (
          <Button aria-disabled={busy} loading={adding && !pairing && UI.add} onClick={requestPairCode}>
            {UI.add}
          </Button>
        )}
      </div>
      {pairing && pairing.expiresAt > Date.now() && <PairingBox {...pairing} />}
      {view.agents.length === 0 ? (
        <EmptyState className={BOX}>{UI.noAgents}</EmptyState>
      ) : (
        <ul className={`${BOX} divide-y divide-border`}>
          {view.agents.map((agent) => (
            <AgentRow key={agent.id} agent={agent}>
              {!remote && (
                <OrderPicker
                  agent={agent}
                  busy={busy}
                  onOrder={(action, args) =>
                    run(() => client.call('dispatch.order', { agent: agent.id, action, args }))
                  }
                />
              )}
              <Button
                className="ml-auto"
                aria-disabled={busy}
                onClick={() => busy || askRevoke(agent.id, agent.name)}
              >
                {UI.revoke}
              </Button>
            </AgentRow>
          ))}
        </ul>
      )}
      {question && <Confirm question={question} onClose={() => setQuestion(undefined)} />}
    </section>
  )
}

/**
 * Lists the orders that are not closed. Without `onSettle`, which is left out on other devices, a
 * row has no way to settle its order from here.
 */
const Orders = ({ client, view, remote, busy, run }: SectionProps) => {
  // Filtering comes before the check for an empty list, so a view with nothing but closed orders
  // shows the empty state. An order whose agent is not in the view is kept and gets a substitute
  // name.
  const orders = view.orders.filter(({ state }) => state !== 'closed')
  return (
    <section className="flex flex-col gap-2">
      <h2 className="font-semibold">{UI.orders}</h2>
      {orders.length === 0 ? (
        <EmptyState className={BOX}>{UI.noOrders}</EmptyState>
      ) : (
        <ul className={`${BOX} divide-y divide-border`}>
          {orders.map((order) => (
            <OrderRow
              key={order.id}
              order={order}
              agentName={view.agents.find(({ id }) => id === order.agent)?.name ?? UI.unknownAgent}
              busy={busy}
              onSettle={
                remote
                  ? undefined
                  : (to) => run(() => client.call('dispatch.settle', { order: order.id, to }))
              }
            />
          ))}
        </ul>
      )}
    </section>
  )
}
