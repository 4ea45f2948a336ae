// The settings that a device keeps for a plugin. Nothing reads them but the page that writes them.
import { type Fields, fieldsOf, parseJson, textOf, toNumber } from './value'

// a type, not an interface: forms take it as an open record
export type PluginConfig = {
  enabled: boolean
  autoStart: boolean
  /** Any JSON text. */
  configData: string
  /** 0 to 100. */
  priority: number
  permissions: { dataAccess: boolean; networkAccess: boolean }
}

/** What was stored; whatever is missing has its first value. */
export function readPluginConfig(stored: unknown): PluginConfig {
  const { enabled = true, autoStart, configData = '{}', priority = 50, permissions }: Fields = fieldsOf(stored)
  const { dataAccess, networkAccess } = fieldsOf(permissions)
  return {
    enabled: enabled === true,
    autoStart: autoStart === true,
    configData: textOf(configData),
    priority: toNumber(priority),
    permissions: { dataAccess: dataAccess === true, networkAccess: networkAccess === true },
  }
}

/** What is wrong with it, as it was typed. */
export function pluginConfigProblem({ configData, priority }: { configData: string; priority: string }) {
  if (configData && parseJson(configData) === undefined) return '配置数据格式错误，请输入有效的JSON'
  const isWithin = priority.trim() !== '' && Number(priority) >= 0 && Number(priority) <= 100
  return isWithin ? undefined : '优先级必须在0-100之间'
}
