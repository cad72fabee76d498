import type { PairCode } from '@pelmoria/contract'
import { CodeBlock } from '../kit'
import { agentInstallCommand } from './install-command'
import { DISPATCH_UI as UI } from './texts'

export const PairingBox = ({ code, expiresAt, central }: PairCode) => {
  const command = agentInstallCommand(code, expiresAt)
  return (
    <div className="flex flex-col gap-2 rounded-xl border border-border p-4 text-sm">
      <p>
        {command ? UI.addLead : UI.noCommand} ({UI.codeUntil(expiresAt)})
      </p>
      <CodeBlock code={command ?? code} />
      {command && <p className="text-muted-foreground">{UI.addName}</p>}
      <p className="text-muted-foreground">
        {UI.centralFp}: <span className="font-mono text-foreground">{central}</span>
      </p>
    </div>
  )
}
