import { lazyComponent } from '../kit'

export const GithubImportSheet = lazyComponent(
  async () => (await import('./github-import-sheet')).GithubImportSheet,
)
