/**
 * Settings for a Claude agent that may use neither the connectors of the person's account nor the servers they added
 * for all projects. The folder's own servers remain.
 */
export const connectorsOffSettings = (
  userNames: readonly string[],
  appServers: readonly string[],
  projectNames: readonly string[],
): object => {
  const denied = userNames.filter((name) => !appServers.includes(name) && !projectNames.includes(name))
  return {
    disableClaudeAiConnectors: true,
    ...(denied.length > 0 && { deniedMcpServers: denied.map((serverName) => ({ serverName })) }),
  }
}
