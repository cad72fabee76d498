export type { GithubOAuth, GithubOAuthSettings } from './github-oauth'
export type { MainPc, RemoteHost } from './remote-host'
