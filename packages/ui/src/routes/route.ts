import type { Room } from '@pelmoria/contract'

/** The fields of each route besides `kind`. A new screen needs a line here and an entry in `SCREENS`. */
interface RouteFields {
  /** `draft` is the initial text of the message box. */
  zun: { draft?: string }
  /** The list of conversations on a phone. Elsewhere the assistant's chat is shown instead. */
  home: object
  session: { key: string; projectId: string }
  /** A sub-agent of the conversation `key`. */
  subagent: { key: string; projectId: string; id: string; parentTitle: string }
  room: { room: Room }
  office: object
  settings: object
  apps: object
  automations: object
  dispatch: object
  decisions: object
  /** The radar of all project conversations. */
  map: object
  vault: object
  meeting: { id?: string }
}

export type RouteKind = keyof RouteFields
export type Route<Kind extends RouteKind = RouteKind> = { [K in Kind]: { kind: K } & RouteFields[K] }[Kind]

/** The id of the main conversation: "zun" for the assistant, else its key. Undefined where the route shows no chat. */
export const mainConversationId = (route: Route): string | undefined => {
  if (route.kind === 'session') return route.key
  return route.kind === 'zun' ? 'zun' : undefined
}

/** A conversation of a project, or one of its sub-agents. */
export type ConversationRoute = Route<'session' | 'subagent'>
