import type { FlowNode, NodeKindName, ValueType } from '@pelmoria/contract'
import type { FlowValue, NodeInputs } from './flow-value'
import type { ClipKind, ModelAdapter } from './model-adapter'
import type { NodeResult, RunContext } from './run-context'

export interface InputPort {
  type: ValueType
  /** Accepts more than one edge. */
  multi: boolean
  required(node: FlowNode): boolean
}

/** What defines a kind of node. */
export interface KindDefinition {
  /** Nodes of this kind can run on another PC of the person. */
  portable?: true
  /** The output of models that fit this kind; undefined for pictures. */
  modelOutput?: ClipKind
  /** Input ports in the order of the editor. */
  inputs: Record<string, InputPort>
  /** Null for kinds without an output. */
  output: ValueType | null
  where: 'local' | 'cloud'
  /** Whether the node calls a model, including the free ones on this PC. */
  paid: boolean
  /** Results are stored and reused for the same work. */
  cached: boolean
  /** The first invalid parameter of a node, as an English message for the agent. */
  check(node: FlowNode, models: readonly ModelAdapter[]): string | null
  /** Price of one run in US dollars. `inputs` is undefined before they are known. */
  estimate?(
    node: FlowNode,
    model: ModelAdapter,
    inputImages: number,
    inputs?: NodeInputs,
  ): number | Promise<number>
  /** The number of results, if not one. `arriving` is the largest number of values on any input port. */
  makes?(node: FlowNode, arriving: number): number
  /** The node's values without running it. Rejects if they cannot be known yet. */
  known?(node: FlowNode, cwd: string, inputs?: NodeInputs): Promise<FlowValue[]>
  /** An addition to the cache key for what the node reads beside its inputs, such as a file. */
  salt?(node: FlowNode, cwd: string): Promise<string | undefined>
  /** Program text that the node would run. */
  runsCode?(node: FlowNode): string | undefined
  run(context: RunContext): Promise<NodeResult>
}

/** Everything that the graph engine knows about one kind of node. */
export interface NodeKind extends KindDefinition {
  kind: NodeKindName
}

/** The definitions of these kinds of nodes, by name. */
export type NodeKinds<Name extends NodeKindName> = Record<Name, KindDefinition>
