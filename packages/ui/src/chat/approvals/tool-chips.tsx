import { connectorTool } from '@pelmoria/contract'
import { classes } from '../../kit'
import { EFFECT, kindOf } from './tool-words'

const CHIP = 'inline-flex h-6 items-center gap-1.5 rounded-full px-2.5'

/** Where a tool belongs, and for an outside service what the call does there. */
export const ToolChips = ({ tool }: { tool: string }) => {
  const kind = kindOf(tool)
  const connector = kind ? null : connectorTool(tool)
  if (!kind && !connector) return null

  const effect = connector && EFFECT[connector.effect]
  return (
    <div className="flex flex-wrap gap-1.5 text-xs font-medium">
      {kind && (
        <span className={classes(CHIP, 'bg-muted')}>
          <kind.Icon size={14} />
          {kind.label}
        </span>
      )}
      {connector && <span className={classes(CHIP, 'bg-muted')}>{connector.service}</span>}
      {effect && (
        <span
          className={classes(CHIP, effect.strong ? 'bg-warning text-background' : 'text-muted-foreground')}
        >
          {effect.label}
        </span>
      )}
    </div>
  )
}
