/*
 * Merges the method families into one map, EngineMethods, from which the three types at the end
 * derive a method's name, params and result. It holds only types, so nothing of it exists at run
 * time. Each family is imported for the `extends` list and also exported again, so a new family
 * needs its name in all three places.
 */
import type { AccountMethods } from './accounts'
import type { AppViewMethods } from './app-views'
import type { ApprovalMethods } from './approvals'
import type { AppMethods } from './apps'
import type { AsideMethods } from './asides'
import type { AttachmentMethods } from './attachments'
import type { ConversationSettingMethods } from './conversation-settings'
import type { DevServerMethods } from './dev-servers'
import type { GithubMethods } from './github'
import type { GlanceMethods } from './glance'
import type { HarnessMethods } from './harness'
import type { NetworkMethods } from './network'
import type { ProjectMethods } from './projects'
import type { ProviderMethods } from './providers'
import type { SessionControlMethods } from './session-controls'
import type { AssistantMethods, SessionMethods } from './sessions'
import type { SetupMethods } from './setup'
import type { ToolServerMethods } from './tool-servers'
import type { VaultMethods } from './vault'

export type {
  AccountMethods,
  AppMethods,
  ApprovalMethods,
  AppViewMethods,
  AsideMethods,
  AssistantMethods,
  AttachmentMethods,
  ConversationSettingMethods,
  DevServerMethods,
  GithubMethods,
  GlanceMethods,
  HarnessMethods,
  NetworkMethods,
  ProjectMethods,
  ProviderMethods,
  SessionControlMethods,
  SessionMethods,
  SetupMethods,
  ToolServerMethods,
  VaultMethods,
}

/** Every engine method: name, params, result. One line in its family's record adds a method everywhere. */
export interface EngineMethods
  extends SessionMethods,
    SessionControlMethods,
    ConversationSettingMethods,
    AsideMethods,
    AssistantMethods,
    AccountMethods,
    ApprovalMethods,
    AttachmentMethods,
    ProjectMethods,
    ProviderMethods,
    AppMethods,
    AppViewMethods,
    ToolServerMethods,
    HarnessMethods,
    SetupMethods,
    GithubMethods,
    GlanceMethods,
    NetworkMethods,
    DevServerMethods,
    VaultMethods {}

export type MethodName = keyof EngineMethods
/**
 * Takes only the first parameter, so a method has to declare all its input as one object. For
 * 'project.remove' this gives { id: string }.
 */
export type MethodParams<M extends MethodName> = Parameters<EngineMethods[M]>[0]
/**
 * The result as the family declares it, with no Promise around it: { ok: true } for
 * 'project.remove'.
 */
export type MethodResult<M extends MethodName> = ReturnType<EngineMethods[M]>
