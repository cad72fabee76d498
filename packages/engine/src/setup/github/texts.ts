export const GH_COPY = {
  noAccess: (login: string | null) =>
    `레포를 찾을 수 없어요 — ${login ?? '지금'} 계정에 권한이 있는지 확인해 주세요`,
  orgRestricted: (org: string) =>
    `${org} 조직이 GitHub CLI 접근을 막고 있어요 — 조직 설정(Third-party access)에서 GitHub CLI를 허용해 달라고 관리자에게 요청해 주세요`,
  loginFailed: 'GitHub 로그인을 시작하지 못했어요',
  folderExists: (dir: string) => `같은 이름의 폴더가 이미 있어요 — ${dir}`,
}
