export const GITHUB_COPY = {
  title: 'GitHub',
  me: (login: string) => `${login} (나)`,
  private: 'private',
  repo: (repo: string, branch: string | null) => `${repo} · ${branch ?? '—'} · GitHub에서 열기`,
  openPrs: (n: number) => `열린 PR ${n}`,
  noRepo: 'GitHub 레포가 아닌 폴더예요',
} as const
