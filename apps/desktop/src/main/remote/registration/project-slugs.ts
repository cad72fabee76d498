const SLUG = /^[a-z0-9][a-z0-9-]{0,38}\/[a-z0-9._-]{1,100}$/
const PROJECTS_MAX = 200

/** The GitHub repositories of the projects, in the form that the cloud accepts. */
export const projectSlugs = (repos: readonly (string | null | undefined)[]): string[] =>
  [...new Set(repos.map((repo) => repo?.toLowerCase() ?? '').filter((slug) => SLUG.test(slug)))]
    .sort()
    .slice(0, PROJECTS_MAX)
