export { defaultStepRun, type InstallStep, type StepRun } from './step-run'
export { defaultUv, envPython, installedPython, readyLine, uvSteps } from './uv'
