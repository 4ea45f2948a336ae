/*
 * Sends quick input to be parsed or to be created at once, and asks for suggestions; only parsing
 * turns outcome off.
 */
import { fields, get, post, productApi } from '../table'

export const QuickInputApi = productApi({
  parseInput: post('/tallora/quick-input/parse', { body: fields, loading: '解析中...', outcome: false }),
  quickCreate: post('/tallora/quick-input/quick-create', { body: fields, loading: '创建中...', toast: '创建成功' }),
  getSuggestions: get('/tallora/quick-input/suggestions', {
    query: ['query', 'limit?'],
    // With { query: 'run' } this sends { limit: 10, query: 'run' }; a limit from the caller
    // replaces the 10.
    sends: given => ({ limit: 10, ...given }),
  }),
})

export default QuickInputApi
