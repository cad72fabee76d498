export interface DevServerMethods {
  /** The web servers that the person develops with on this PC, by their addresses. */
  'dev.servers': (p: object) => { urls: string[] }
}
