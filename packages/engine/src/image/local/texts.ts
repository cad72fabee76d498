/** Texts of the worker process. */
export const WORKER_COPY = {
  cancelled: 'cancelled',
  oom: 'GPU 메모리가 모자라요 · 더 작은 크기나 SD 1.5로 해 보세요',
  load: '모델을 불러오지 못했어요',
  badRequest: '로컬 워커가 요청을 받지 않았어요',
  internal: '로컬 워커에서 오류가 났어요',
  import: '로컬 워커의 Python 환경이 깨졌어요 · 앱 › ImagePelmoria에서 다시 설치해 주세요',
  // LocalWorker.stop passes null because the child has not ended yet, which gives "code ?". An
  // exit code of 0 stays 0.
  exited: (code: number | null) => `로컬 워커가 멈췄어요 (code ${code ?? '?'})`,
  startTimeout: '로컬 워커가 너무 오래 시작하지 않았어요',
  jobTimeout: '로컬 워커가 너무 오래 답하지 않아 멈췄어요',
  noImage: '로컬 워커가 이미지 없이 끝났어요',
  notInstalled: '로컬 GPU 워커가 설치되어 있지 않아요 · 앱 › ImagePelmoria에서 설치해 주세요',
}

/** Texts of the downloads. `page` is the model's page on the hub. */
export const WEIGHTS_COPY = {
  needToken: (page: string) =>
    `이 모델은 Hugging Face 토큰이 필요해요 · ${page}에서 약관에 동의한 계정의 읽기 토큰을 넣어 주세요`,
  denied: (page: string) =>
    `Hugging Face가 받기를 막았어요 · ${page}에서 약관에 동의했는지, 토큰이 맞는지 봐 주세요`,
  offline: 'Hugging Face에 연결하지 못했어요 · 인터넷 연결을 보고 다시 받아 주세요',
  noCommit: 'Hugging Face가 모델의 버전을 알려 주지 않았어요 · 받지 않았어요',
  // Says that nothing was downloaded, while `integrity` says that the file was deleted, so the two
  // cannot stand in for each other.
  changed: (file: string) => `받을 파일이 고정해 둔 것과 달라요 (${file}) · 받지 않았어요`,
  integrity: (file: string) => `받은 파일이 고정해 둔 해시와 달라요 (${file}) · 지웠어요`,
  disk: (needGb: number, freeGb: number) =>
    `디스크 공간이 모자라요 · ${needGb}GB가 필요한데 ${freeGb}GB 남았어요`,
  cancelled: 'cancelled',
  http: (status: number) => `받기에 실패했어요 (HTTP ${status})`,
  tooLong: (status: number) => `받기에 실패했어요 (HTTP ${status}) · 파일이 예상보다 커요`,
  endedEarly: (bytes: number, size: number) => `${bytes} / ${size} bytes`,
}

/** Why this PC cannot make pictures, or makes them slowly. */
export const PLATFORM_COPY = {
  intelMac: 'Intel Mac에서는 로컬 워커를 쓸 수 없어요 (PyTorch가 Intel Mac용을 더 만들지 않아요)',
  oldMac: 'macOS 14 이상에서만 로컬 워커를 쓸 수 있어요',
  // pickTarget uses this on Windows and Linux only, with Node's name for the CPU, such as "arm64".
  // Macs are handled earlier and have their own texts.
  arch: (arch: string) => `이 PC의 CPU(${arch})용 로컬 워커는 아직 없어요`,
  os: (platform: string) => `이 운영체제(${platform})에서는 로컬 워커를 쓸 수 없어요`,
  cpuSlow: 'NVIDIA GPU를 찾지 못해 CPU로 돌아요 — 한 장에 몇 분에서 수십 분 걸릴 수 있어요',
  // Comes with a CPU target that can still be installed, so the text covers both updating the
  // driver and going on. `cuda` is "?" when the driver's version is unknown.
  oldDriver: (cuda: string) =>
    `NVIDIA 드라이버(CUDA ${cuda})가 오래돼서 GPU를 쓸 수 없어요 — 드라이버를 업데이트하고 다시 확인하면 GPU로 설치해요. 지금 설치하면 CPU로 돌아 아주 느려요`,
  // Only a warning: 11.9 GB gets it and still runs on cuda, while exactly 12 GB does not.
  smallVram: (gb: number) =>
    `GPU 메모리가 ${gb}GB예요 — SD 1.5는 편하게 돌지만 FLUX·Z-Image는 일부를 RAM으로 옮겨 가며 돌아 느려요`,
  // `gb` is the Mac's total memory, rounded to a whole number, which its GPU shares.
  smallMac: (gb: number) =>
    `메모리가 ${gb}GB예요 — FLUX·Z-Image는 아주 느리거나 메모리가 모자랄 수 있어요 (SD 1.5는 괜찮아요)`,
}

export const INSTALL_COPY = {
  busy: '로컬 워커를 설치하거나 지우는 중이에요',
  disk: (needGb: number, freeGb: number) =>
    `디스크 공간이 모자라요 · 약 ${needGb}GB가 필요한데 ${freeGb}GB 남았어요`,
  failed: (label: string, code: number | null) => `${label}에 실패했어요 (code ${code ?? '?'})`,
  probe: '설치는 끝났지만 워커가 torch를 불러오지 못했어요',
  cancelled: '설치를 멈췄어요',
}

export const LOCAL_COPY = {
  unknownModel: '그런 로컬 모델은 없어요',
  notInstalled: '먼저 로컬 GPU 워커를 설치해 주세요',
  badToken: (prefix: string) => `토큰 모양이 아니에요 (${prefix}로 시작하는 읽기 토큰)`,
  noVault: '이 PC에서는 토큰을 보관할 수 없어요',
}

/** Notes on local models in the list of models. */
export const NOTE_COPY = {
  // `gpu` may already end with the memory, as in "RTX 24GB".
  cuda: (gpu: string) => `이 PC의 GPU(${gpu})에서 무료로 돌아요`,
  // `gb` is what the model needs, not what the GPU has: a 12 GB card and a 16 GB model show 16.
  offloads: (gb: number) => `GPU 메모리가 ${gb}GB보다 적어 일부를 RAM에 두고 돌아 느려요`,
  // `memory` is empty or brings its own leading space, as in " 24GB", so none is written before
  // it.
  mps: (memory: string) => `이 맥의 GPU(통합 메모리${memory})에서 무료로 돌아요`,
  cpu: 'GPU 없이 CPU로 돌아 아주 느려요',
  download: (gb: number) => `처음 쓸 때 ${gb}GB를 받아요`,
  license: (name: string) => `라이선스 ${name}`,
}
