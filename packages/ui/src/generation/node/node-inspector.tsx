import type { FlowGraph, FlowNode, FlowRun, ImageModelView, NodeKindName } from '@pelmoria/contract'
import { Badge, Button, Notice, type Tone } from '../../kit'
import { NODE_STATE, nodeTitle } from '../labels'
import { IMG } from '../texts'
import { callsModel } from './model-choice'
import { ModelFields } from './model-fields'
import { type Change, NodeFields } from './node-fields'

interface Props {
  node: FlowNode
  /** The graph on screen, with the person's unsaved changes. */
  graph: FlowGraph
  models: readonly ImageModelView[]
  run?: FlowRun
  onChange: (change: Change) => void
  /** Generates the node's result again, which may cost money. Absent while that is not possible. */
  onRemake?: () => void
}

/** Kinds for which the fields are enough. For the others the parameters are also shown as JSON. */
const KINDS_WITH_FIELDS: readonly NodeKindName[] = [
  'input',
  'prompt',
  'output',
  'crop',
  'resize',
  'generate',
  'inpaint',
  'outpaint',
  'remove_bg',
  'text',
  'composite',
  'mask',
]

const PC = 'pc:'
const PC_ID_SHOWN = 8

/** Shows the selected node's state in the run, with fields for its parameters. */
export const NodeInspector = ({ node, graph, models, run, onChange, onRemake }: Props) => {
  const { id, kind, params, where } = node
  const inRun = run?.nodes[id]
  const title = nodeTitle(kind, id)
  const tone: Tone = inRun?.state === 'failed' ? 'failed' : inRun?.state === 'done' ? 'done' : 'quiet'
  return (
    <section aria-label={title} className="flex flex-col gap-3">
      <header className="flex min-h-7 flex-wrap items-center gap-2">
        <h3 className="min-w-0 truncate text-sm font-semibold">{title}</h3>
        {inRun && <Badge tone={tone}>{NODE_STATE[inRun.state]}</Badge>}
        {onRemake && (
          <Button size="sm" title={IMG.remakeHint} onClick={onRemake} className="ml-auto">
            {IMG.remake}
          </Button>
        )}
      </header>
      {inRun?.error && <Notice tone="failed">{inRun.error}</Notice>}
      {inRun?.note && <Notice tone="quiet">{inRun.note}</Notice>}
      {!inRun?.note && where.startsWith(PC) && (
        <Notice tone="quiet">
          {IMG.nodePc(inRun?.pc ?? where.slice(PC.length, PC.length + PC_ID_SHOWN))}
        </Notice>
      )}
      {callsModel(kind) ? (
        <ModelFields node={node} models={models} onChange={onChange} />
      ) : (
        <NodeFields node={node} graph={graph} onChange={onChange} />
      )}
      {!KINDS_WITH_FIELDS.includes(kind) && Object.keys(params).length > 0 && (
        <p className="font-mono text-xs wrap-anywhere text-muted-foreground">{JSON.stringify(params)}</p>
      )}
    </section>
  )
}
