/**
 * Settings for a Claude agent that gets neither the connectors of the person's account nor their own tool servers for
 * all projects. What the folder itself is configured for stays.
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
