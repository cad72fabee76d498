/** What each route says beside its kind. A new screen adds its line here and its entry in `SCREENS`. */
interface RouteFields {
  zun: object
  session: { key: string; projectId: string }
  /** What an agent of that conversation has another one do. */
  subagent: { key: string; projectId: string; id: string; parentTitle: string }
  settings: object
}

export type RouteKind = keyof RouteFields
export type Route<Kind extends RouteKind = RouteKind> = { [K in Kind]: { kind: K } & RouteFields[K] }[Kind]

/** Shows a conversation of a project, or something within it. */
export type ConversationRoute = Route<'session' | 'subagent'>
