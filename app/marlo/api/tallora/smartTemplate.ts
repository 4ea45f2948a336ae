import { del, fields, get, post, productApi, put } from '../table'

export const SmartTemplateApi = productApi({
  getTemplates: get('/tallora/smart-template/list', { loading: '加载中...' }),
  getTemplate: get('/tallora/smart-template/get?id=<id>'),
  getTemplatePage: get('/tallora/smart-template/page', { query: fields, loading: '加载中...' }),
  createTemplate: post('/tallora/smart-template/create', { body: fields, toast: '创建成功' }),
  updateTemplate: put('/tallora/smart-template/update', { body: fields, toast: '更新成功' }),
  deleteTemplate: del('/tallora/smart-template/delete?id=<id>', { toast: '删除成功' }),
  applyTemplate: post('/tallora/smart-template/apply-template?templateId=<templateId>', {
    body: fields,
    sends: variables => variables, // a body even where there are none
    toast: '应用成功',
  }),
  rateTemplate: post('/tallora/smart-template/rate-template?templateId=<templateId>&rating=<rating>', {
    toast: '评分成功',
  }),
  getRecommendations: get('/tallora/smart-template/get-recommendations'),
  getTemplatesByType: get('/tallora/smart-template/type?templateType=<templateType>', { loading: '加载中...' }),
  getTemplatesByCategory: get('/tallora/smart-template/category?category=<category>', { loading: '加载中...' }),
  getPublicTemplates: get('/tallora/smart-template/public', { loading: '加载中...' }),
  getPublicTemplatesByCategory: get('/tallora/smart-template/public-by-category?category=<category>', {
    loading: '加载中...',
  }),
  getSystemTemplates: get('/tallora/smart-template/system', { loading: '加载中...' }),
  searchTemplates: get('/tallora/smart-template/search', { query: ['keyword'], loading: '搜索中...' }),
  searchPublicTemplates: get('/tallora/smart-template/search-public', { query: ['keyword'], loading: '搜索中...' }),
  getRecommendationsByType: get('/tallora/smart-template/recommendations-by-type?templateType=<templateType>'),
  getRecommendationsByCategory: get('/tallora/smart-template/recommendations-by-category?category=<category>'),
  getPopularTemplates: get('/tallora/smart-template/popular', {
    query: ['limit?'],
    sends: ({ limit }) => ({ limit: limit || undefined }),
    loading: '加载中...',
  }),
  getStarterTemplates: get('/tallora/smart-template/starter', { loading: '加载中...' }),
})

export default SmartTemplateApi
