// No page shows this yet: banks that the user has connected, and their accounts.
import { defineStore } from 'pinia'
import { computed, ref, shallowRef } from 'vue'
import { sumYuan } from '#core/money'
import { type Envelope, type Fields, fieldsOf, toNumber } from '#core/value'
import { BankApi } from '@/marlo/api/tallora/bank'
import { dataFrom, recordFrom } from './answers'

/**
 * The `status` of an integration that counts as connected; the comparison is strict, so a '1' sent
 * as text doesn't match.
 */
const connected = 1

export const useBankStore = defineStore('bank', () => {
  // Shallow refs notice only a new array, so these lists are replaced and never changed in place.
  const bankAccountList = shallowRef<Fields[]>([])
  const integrationList = shallowRef<Fields[]>([])
  const supportedBanks = shallowRef<unknown[]>([])
  const loading = ref(false)
  const syncing = ref(false)
  // When this store last synced transactions, as an ISO string in UTC; null until a sync has
  // succeeded.
  const lastSyncTime = ref<string | null>(null)

  const connections = computed(() => integrationList.value.filter(({ status }) => status === connected))
  // The `lastSyncTime` taken here is the bank's own, from its integration record, not the store's
  // ref of that name.
  const connectedBanks = computed(() =>
    connections.value.map(({ bankCode, bankName, lastSyncTime }) => ({ bankCode, bankName, lastSyncTime })),
  )

  const setBankAccounts = (accounts: Fields[] = []) => (bankAccountList.value = accounts)
  const setIntegrations = (integrations: Fields[] = []) => (integrationList.value = integrations)
  // One entry for each `bankCode`: a known bank is replaced where it stands, a new one goes in
  // front. With [A, B], a newer B gives [A, B], and C gives [C, A, B].
  function putIntegration(integration: Fields) {
    const isIt = (other: Fields) => other.bankCode === integration.bankCode
    const list = integrationList.value
    setIntegrations(list.some(isIt) ? list.map(each => (isIt(each) ? integration : each)) : [integration, ...list])
    return integration
  }

  type Answer = Promise<Envelope | false>
  // Null stands for a refusal or for data that is no array, so callers can tell it from an empty
  // list.
  async function listFrom(answer: Answer) {
    const data = await dataFrom(answer)
    return Array.isArray(data) ? data.map(fieldsOf) : null
  }
  // Stores the integration that came back and hands it on; on null the list stays untouched.
  async function integrationFrom(answer: Answer) {
    const record = await recordFrom(answer)
    return record && putIntegration(record)
  }
  // The mark falls in `finally`, so a rejected call can't leave it up; the rejection still reaches
  // the caller.
  async function during<T>(mark: typeof loading, work: Promise<T>) {
    mark.value = true
    try {
      return await work
    } finally {
      mark.value = false
    }
  }

  // After a failure this answers with the banks known before.
  async function fetchSupportedBanks() {
    const banks = await listFrom(BankApi.getSupportedBanks())
    if (banks) supportedBanks.value = banks
    return supportedBanks.value
  }
  // After a failure the caller gets an empty list, while `bankAccountList` keeps what it showed.
  async function fetchBankAccounts(bank: string) {
    const accounts = await during(loading, listFrom(BankApi.getBankAccounts(bank)))
    return accounts ? setBankAccounts(accounts) : []
  }
  // The time moves only when data came back, so a refused sync doesn't pass for a fresh one.
  async function syncTransactions(bank: string, syncMode = 'incremental') {
    const data = await during(syncing, dataFrom(BankApi.syncTransactions({ bank, syncMode })))
    if (data) lastSyncTime.value = new Date().toISOString()
    return data
  }

  return {
    bankAccountList,
    integrationList,
    supportedBanks,
    loading,
    syncing,
    lastSyncTime,
    connectedBanks,
    hasConnectedBanks: computed(() => connections.value.length > 0),
    totalBalance: computed(() => sumYuan(bankAccountList.value.map(({ balance }) => toNumber(balance)))),
    isSyncing: computed(() => syncing.value),
    setBankAccounts,
    setIntegrations,
    fetchSupportedBanks,
    fetchBankAccounts,
    getAuthorizationUrl: (bank: string, redirectUri = '') => dataFrom(BankApi.getAuthorizationUrl(bank, redirectUri)),
    // Ends a connection begun with `getAuthorizationUrl`: the integration in the answer enters the
    // list, and with it `connectedBanks` if its status says so.
    handleAuthorizationCallback: (parameters: Fields) =>
      during(loading, integrationFrom(BankApi.handleAuthorizationCallback(parameters))),
    // Only passes the answer on; `bankAccountList` and `totalBalance` don't change by it.
    getAccountBalance: (bank: string, accountNo: string) => dataFrom(BankApi.getAccountBalance(bank, accountNo)),
    // Transactions aren't kept in the store: the caller gets them, or an empty list after a
    // failure.
    fetchBankTransactions: async (parameters: Fields = {}) =>
      (await during(loading, listFrom(BankApi.getBankTransactions(parameters)))) ?? [],
    syncTransactions,
    syncAccountBalance: (bank: string, accountNo: string) => dataFrom(BankApi.syncAccountBalance({ bank, accountNo })),
    // The answer is taken for the renewed integration and replaces the bank's entry.
    refreshAccessToken: (bank: string) => integrationFrom(BankApi.refreshAccessToken(bank)),
    validateConfig: (bank: string) => dataFrom(BankApi.validateConfig(bank)),
  }
})

export default useBankStore
