/** The tool servers of an agent child, as it last reported them. */
export interface Connections {
  servers: { name: string; status: string; tools: string[] }[]
  accountId: string | null
  at: number
  /** Whether all servers have had time to connect. */
  settled: boolean
}
