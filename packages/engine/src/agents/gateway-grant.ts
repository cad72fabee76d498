/** What an agent program needs to reach our tool servers if it cannot run them in its own process. */
export interface GatewayGrant {
  servers: {
    /** The tool server's own name. */
    display: string
    /** The name under which this conversation's agent sees the server. */
    name: string
    url: string
  }[]
  /** The conversation's bearer token. */
  token: string
}
