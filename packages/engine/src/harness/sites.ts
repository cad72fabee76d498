import type { Environment } from '../agents'

const SITES = {
  uv: 'https://astral.sh/uv',
  claude: 'https://claude.ai',
  codex: 'https://chatgpt.com/codex',
  gemini: 'https://raw.githubusercontent.com/google-gemini/gemini-api-cli/main/scripts',
  gh: 'https://github.com/cli/cli/releases/download',
  github: 'https://github.com',
}

/** The base addresses of the installers of outside programs, and of GitHub itself. */
export type Sites = Record<keyof typeof SITES, string>

/** A variable such as PELMORIA_SITE_UV replaces an address, for example with a company's mirror. */
export const sitesFrom = (env: Environment): Sites =>
  Object.fromEntries(
    Object.entries(SITES).map(([name, address]) => [
      name,
      env[`PELMORIA_SITE_${name.toUpperCase()}`] || address,
    ]),
  ) as Sites
