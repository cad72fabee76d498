/** What a child that cannot host tool servers itself gets to reach them. */
export interface GatewayGrant {
  servers: {
    /** The tool server's own name. */
    display: string
    /** Its name for this one conversation. */
    name: string
    url: string
  }[]
  /** The conversation's bearer token. */
  token: string
}
