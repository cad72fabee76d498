import type { FlowNode, NodeKindName, ValueType } from '@pelmoria/contract'
import type { FlowValue, NodeInputs } from './flow-value'
import type { ModelAdapter } from './model-adapter'
import type { NodeResult, RunContext } from './run-context'

export interface InputPort {
  type: ValueType
  /** More than one edge may end here. */
  multi: boolean
  required(node: FlowNode): boolean
}

/** Everything that the graph engine knows about one kind of node. */
export interface NodeKind {
  kind: NodeKindName
  /** Its nodes may run on another PC of the person. */
  portable?: true
  /** What a fitting model makes; absent for pictures. */
  modelOutput?: 'video' | 'audio'
  /** In the order in which they are listed. */
  inputs: Record<string, InputPort>
  /** Null for kinds that end a chain. */
  output: ValueType | null
  where: 'local' | 'cloud'
  /** Its nodes call a model that costs money. */
  paid: boolean
  /** Its results are kept and found again by the node's content. */
  cached: boolean
  /** The first fault of a node's parameters, in English for the agent. */
  check(node: FlowNode, models: readonly ModelAdapter[]): string | null
  /** Price of one run in US dollars. `inputs` is absent while they are not known. */
  estimate?(
    node: FlowNode,
    model: ModelAdapter,
    inputImages: number,
    inputs?: NodeInputs,
  ): number | Promise<number>
  /** How many results the node will give, where that is not one. `arriving` is the largest number of values on any port. */
  makes?(node: FlowNode, arriving: number): number
  /** The node's values without running it; fails while they are not known. */
  known?(node: FlowNode, cwd: string, inputs?: NodeInputs): Promise<FlowValue[]>
  /** Stands for what the node reads beside its inputs, such as a file that it names. */
  salt?(node: FlowNode, cwd: string): Promise<string | undefined>
  /** The program text that the node would run. */
  runsCode?(node: FlowNode): string | undefined
  run(context: RunContext): Promise<NodeResult>
}

/** A part of the table of all kinds. */
export type NodeKinds<Name extends NodeKindName> = { [Kind in Name]: NodeKind & { kind: Kind } }
