import type { Room } from '@pelmoria/contract'

/** What each route says beside its kind. A new screen adds its line here and its entry in `SCREENS`. */
interface RouteFields {
  /** With `draft` its composer starts with that text. */
  zun: { draft?: string }
  /** On a phone the list of conversations; elsewhere the assistant's chat is shown for it. */
  home: object
  session: { key: string; projectId: string }
  /** What an agent of that conversation has another one do. */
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

/** The id of the main conversation: "zun" for the assistant, else its key. None where the route shows no chat. */
export const mainConversationId = (route: Route): string | undefined => {
  if (route.kind === 'session') return route.key
  return route.kind === 'zun' ? 'zun' : undefined
}

/** Shows a conversation of a project, or something within it. */
export type ConversationRoute = Route<'session' | 'subagent'>
