import { connectorTool } from '@pelmoria/contract'
import type { ReactNode } from 'react'
import { classes } from '../../kit'
import { EFFECT, kindOf } from './tool-words'

const CHIP_LOOKS = { plain: 'bg-muted', quiet: 'text-muted-foreground', strong: 'bg-warning text-background' }

export const Chips = ({ children }: { children: ReactNode }) => (
  <div className="flex flex-wrap gap-1.5 text-xs font-medium">{children}</div>
)

export const Chip = ({
  look = 'plain',
  children,
}: {
  look?: keyof typeof CHIP_LOOKS
  children: ReactNode
}) => (
  <span className={classes('inline-flex h-6 items-center gap-1.5 rounded-full px-2.5', CHIP_LOOKS[look])}>
    {children}
  </span>
)

/**
 * Names the tool's area, or the outside service that it uses and what the call does there: read, change, send or
 * delete.
 */
export const ToolChips = ({ tool }: { tool: string }) => {
  const kind = kindOf(tool)
  const connector = kind ? null : connectorTool(tool)
  if (!kind && !connector) return null

  const effect = connector && EFFECT[connector.effect]
  return (
    <Chips>
      {kind && (
        <Chip>
          <kind.Icon size={14} />
          {kind.label}
        </Chip>
      )}
      {connector && <Chip>{connector.service}</Chip>}
      {effect && <Chip look={effect.strong ? 'strong' : 'quiet'}>{effect.label}</Chip>}
    </Chips>
  )
}
