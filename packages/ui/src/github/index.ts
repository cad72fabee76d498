export { DeviceCode } from './device-code'
export { GithubAccess } from './github-access'
export { isGithubChange, useGithub } from './use-github'
