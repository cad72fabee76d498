export type { GithubOAuth, GithubOAuthSettings } from './github-oauth'
export { machineName } from './machine-name'
export type { MainPc, RemoteHost } from './remote-host'
