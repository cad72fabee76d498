export { defaultStepRun, type InstallStep, type StepRun } from './step-run'
export { defaultUv, envPython, readyLine, uvSteps } from './uv'
