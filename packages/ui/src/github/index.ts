export { GithubAccess } from './github-access'
export { useGithub } from './use-github'
