import { defineCheck } from '../check-definition'

/** Turns repeated lessons into changes of a project's agent rules, skills and tools. */
const harnessEvolveCheck = () => {
  /** The lessons whose proposals still wait on a card. */
  const onCard = new Set<string>()
  return defineCheck({
    id: 'harness-evolve',
    title: '교훈 정리',
    schedule: '0 12 * * *',
    run: async (context) => (await import('../evolve/run-evolve')).runEvolve(context, onCard),
  })
}

export default harnessEvolveCheck()
