/*
 * Draws one agent as a list item: its name with state badges, its system and version, its
 * fingerprint with a time, and last the controls that the caller passes in. Nothing is stored or
 * called here, so the item depends on `agent` alone, and the caller decides what the controls do.
 */
import type { DispatchAgent } from '@pelmoria/contract'
import type { ReactNode } from 'react'
import { Badge } from '../kit'
import { DISPATCH_UI as UI } from './texts'

/** `children` are the controls. They are shown only for an active agent. */
export const AgentRow = ({ agent, children }: { agent: DispatchAgent; children: ReactNode }) => {
  // Every state but `active` gets the revoked badge and loses the controls. The `off` and
  // `allowError` badges are left out too, as they matter only while the agent can take orders. An
  // inactive agent whose `revokedAt` is null still shows when it was last seen.
  const active = agent.state === 'active'
  return (
    <li className="flex flex-col gap-1 p-4">
      <div className="flex flex-wrap items-center gap-2">
        <span className="min-w-0 font-medium">{agent.name}</span>
        {active ? (
          <Badge tone={agent.online ? 'done' : 'quiet'}>{agent.online ? UI.online : UI.offline}</Badge>
        ) : (
          <Badge tone="failed">{UI.revoked}</Badge>
        )}
        {active && agent.off && <Badge tone="waiting">{UI.offHere}</Badge>}
        {active && agent.allowError !== null && <Badge tone="waiting">{UI.allowBroken}</Badge>}
        <span className="text-xs text-muted-foreground">
          {[agent.os, agent.version].filter(Boolean).join(' · ')}
        </span>
      </div>
      <p className="flex flex-wrap gap-x-3 text-xs text-muted-foreground">
        <span>
          {UI.fingerprint} <span className="font-mono">{agent.fingerprint}</span>
        </span>
        {!active && agent.revokedAt !== null ? UI.revokedAt(agent.revokedAt) : UI.lastSeen(agent.lastSeen)}
      </p>
      {active && <div className="mt-2 flex flex-wrap items-center gap-2">{children}</div>}
    </li>
  )
}
