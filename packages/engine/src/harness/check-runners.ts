const CHECK_PMS = ['npm', 'pnpm', 'yarn']
const CHECK_SCRIPTS = ['typecheck', 'tc', 'lint']

/** The package managers whose usual checks may run without asking. */
export const checkRunners = (runsUnasked: (command: string) => boolean): string[] =>
  CHECK_PMS.filter((manager) => CHECK_SCRIPTS.every((script) => runsUnasked(`${manager} run ${script}`)))
