/** The words of everything that has to do with GitHub. */
export const githubTexts = {
  github: {
    title: 'GitHub',
    import: 'GitHub에서 가져오기',
    missing: '이 PC에 gh가 없어요 — 설치하면 GitHub 레포를 가져오고 PR을 볼 수 있어요',
    signIn: 'GitHub에 로그인하기',
    enterCode: (code: string) => `코드 ${code}를 GitHub 로그인 페이지에 넣어 주세요`,
    openPage: 'GitHub 로그인 페이지 열기',
    signedIn: (login: string) => `${login}으로 연결됨`,

    owner: '소유자',
    me: (login: string) => `${login} (나)`,
    search: '레포 찾기',
    private: 'private',
    importing: '가져오는 중…',

    repo: (repo: string, branch: string | null) => `${repo} · ${branch ?? '—'} · GitHub에서 열기`,
    openPrs: (n: number) => `열린 PR ${n}`,
    noRepo: 'GitHub 레포가 아닌 폴더예요',
  },
} as const
