import type { ApprovalMethods } from './approvals'
import type { ProjectMethods } from './projects'
import type { AssistantMethods, SessionMethods } from './sessions'

export type { ApprovalMethods, AssistantMethods, ProjectMethods, SessionMethods }

/** Every engine method: name, params, result. One line in its family's record adds a method everywhere. */
export interface EngineMethods extends SessionMethods, AssistantMethods, ApprovalMethods, ProjectMethods {}

export type MethodName = keyof EngineMethods
export type MethodParams<M extends MethodName> = Parameters<EngineMethods[M]>[0]
export type MethodResult<M extends MethodName> = ReturnType<EngineMethods[M]>
