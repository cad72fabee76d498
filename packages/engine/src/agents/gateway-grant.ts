/** Access to the tool servers for a child that cannot host them itself. */
export interface GatewayGrant {
  servers: {
    /** The tool server's own name. */
    display: string
    /** Its name in this conversation only. */
    name: string
    url: string
  }[]
  /** The conversation's bearer token. */
  token: string
}
