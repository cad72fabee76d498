/*
 * Joins the method and event maps of the separate areas into one typed contract between pages and
 * the engine. The area maps hold only types, so apart from the version number nothing here exists
 * at run time. The merged maps are the single source for the rest: method names, params, results
 * and the event union are computed from them, and the client interface is typed with those. A new
 * area therefore has to be added to the `extends` lists, or its calls and events do not
 * type-check. Two areas that declare one name with different types cause a compile error.
 */
import type {
  AccountMethods,
  AgentEvents,
  GithubMethods,
  HarnessMethods,
  ProviderMethods,
  SetupMethods,
} from './agents/api'
import type { ApprovalEvents, ApprovalMethods } from './approvals/api'
import type { AppEvents, AppMethods } from './apps/api'
import type { AttachmentMethods } from './attachments/api'
import type { BusinessCardEvents, BusinessCardMethods } from './business-cards/api'
import type { CheckEvents, CheckMethods } from './checks/api'
import type { DecisionEvents, DecisionMethods } from './decisions/api'
import type { DesignEvents, DesignMethods } from './design/api'
import type { DispatchMethods } from './dispatch/api'
import type { GlanceEvents, GlanceMethods } from './glance/api'
import type { GoogleEvents, GoogleMethods, MailboxMethods } from './google/api'
import type {
  ChatMediaMethods,
  ImageEvents,
  ImageMethods,
  LocalImageMethods,
  VideoToolMethods,
} from './image/api'
import type { MailEvents, MailMethods } from './mail/api'
import type { MeetingEvents, MeetingMethods, MeetingShareMethods } from './meetings/api'
import type { ModEvents, ModMethods } from './mods/api'
import type { NetworkMethods } from './network/api'
import type { OfficeEvents, OfficeMethods } from './office/api'
import type { DevServerMethods, ProjectEvents, ProjectMethods } from './projects/api'
import type { GithubTeamMethods, RemoteEvents, RemoteMethods } from './remote/api'
import type { RoomEvents, RoomLiveMethods, RoomMethods } from './rooms/api'
import type {
  AppViewMethods,
  AsideMethods,
  AssistantMethods,
  ConversationSettingMethods,
  SessionControlMethods,
  SessionEvents,
  SessionMethods,
} from './sessions/api'
import type { SkillMethods } from './skills/api'
import type { SlidesEvents, SlidesMethods } from './slides/api'
import type { TaxEvents, TaxMethods } from './tax/api'
import type { TerminalEvents, TerminalMethods } from './terminal/api'
import type { TimelineEvents, TimelineMethods } from './timeline/api'
import type { ToolServerEvents, ToolServerMethods } from './tool-servers/api'
import type { VaultEvents, VaultMethods, VaultStoreMethods } from './vault/api'
import type { WorkFileEvents, WorkFileMethods } from './work-files/api'

/**
 * The version of this contract. A PC sends it with every call to another PC. Raise it when pages and engines of
 * different versions would no longer understand each other.
 */
export const CONTRACT_VERSION = 9

/** Every engine method: name, params, result. Each area declares its own in its `api.ts`. */
export interface EngineMethods
  extends AccountMethods,
    AppMethods,
    AppViewMethods,
    ApprovalMethods,
    AsideMethods,
    AssistantMethods,
    AttachmentMethods,
    BusinessCardMethods,
    CheckMethods,
    ConversationSettingMethods,
    DecisionMethods,
    DesignMethods,
    DevServerMethods,
    DispatchMethods,
    GithubMethods,
    GithubTeamMethods,
    GlanceMethods,
    GoogleMethods,
    HarnessMethods,
    ImageMethods,
    LocalImageMethods,
    MailboxMethods,
    MailMethods,
    ChatMediaMethods,
    VideoToolMethods,
    MeetingMethods,
    MeetingShareMethods,
    ModMethods,
    NetworkMethods,
    OfficeMethods,
    ProjectMethods,
    ProviderMethods,
    RemoteMethods,
    RoomLiveMethods,
    RoomMethods,
    SessionControlMethods,
    SessionMethods,
    SetupMethods,
    SkillMethods,
    TaxMethods,
    SlidesMethods,
    TerminalMethods,
    TimelineMethods,
    ToolServerMethods,
    VaultStoreMethods,
    VaultMethods,
    WorkFileMethods {}

/** Every engine event: type and fields. */
export interface EngineEvents
  extends AgentEvents,
    AppEvents,
    ApprovalEvents,
    BusinessCardEvents,
    DecisionEvents,
    DesignEvents,
    CheckEvents,
    GlanceEvents,
    GoogleEvents,
    ImageEvents,
    OfficeEvents,
    MailEvents,
    ModEvents,
    MeetingEvents,
    ProjectEvents,
    RemoteEvents,
    RoomEvents,
    SessionEvents,
    TaxEvents,
    SlidesEvents,
    TerminalEvents,
    TimelineEvents,
    ToolServerEvents,
    VaultEvents,
    WorkFileEvents {}

/**
 * The union of all method names, such as 'dispatch.list' or 'glass.state'. It grows by itself when
 * an area's map gets a new entry.
 */
export type MethodName = keyof EngineMethods
/**
 * Takes only the first parameter, so each method must accept all its input as one object; a second
 * parameter would be lost here. For 'dispatch.answer' this gives { agent: string; allow: boolean
 * }.
 */
export type MethodParams<M extends MethodName> = Parameters<EngineMethods[M]>[0]
/**
 * The plain result without a promise, since the maps declare methods as if they were synchronous;
 * `call` adds the promise.
 */
export type MethodResult<M extends MethodName> = ReturnType<EngineMethods[M]>

export type EngineEventType = keyof EngineEvents
/**
 * Builds one object type per event, then indexes the map with all its keys to get their union.
 * 'image.changed' becomes { type: 'image.changed' } & { sessionKey: string }, so a check of `type`
 * narrows the other fields.
 */
export type EngineEvent = { [T in EngineEventType]: { type: T } & EngineEvents[T] }[EngineEventType]

/** How a page reaches the engine, on this PC or over the relay. */
export interface EngineClient {
  /**
   * `M` is inferred from the name passed, which ties params and result to it: 'glass.state'
   * demands a `tier` and resolves to a `GlassState`.
   */
  call<M extends MethodName>(method: M, params: MethodParams<M>): Promise<MethodResult<M>>
  /** Subscribes to all events; returns the unsubscribe function. */
  onEvent(listener: (event: EngineEvent) => void): () => void
  /** The cached result of the last such call, if this client has one. */
  peek?<M extends MethodName>(method: M, params: MethodParams<M>): MethodResult<M> | undefined
}

/**
 * Tell the two apart by the presence of `error`, not by a truthy `result`, which may be null or 0.
 * The result is unknown here, as the reply does not name its method.
 */
export type EngineReply = { result: unknown } | { error: string }
