export { defaultStepRun, type InstallStep, installEnv, type StepRun } from './step-run'
export { defaultUv, envPython, readyLine, uvSteps } from './uv'
