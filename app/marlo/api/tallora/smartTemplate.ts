/*
 * Joins the record calls that recordApi builds for the smart template path with the calls
 * particular to templates. Applying and rating write their values into the path; the filtered
 * lists by type and category do so too, while paging and searching use query options.
 */
import { fields, get, post, productApi, recordApi } from '../table'

/**
 * One root for recordApi and for the routes below, so both halves of the object move together when
 * it changes.
 */
const base = '/tallora/smart-template'

/**
 * The product calls are spread last: a name that occurs in both halves gets the one from
 * productApi, so a new entry here can replace a record call unnoticed.
 */
export const SmartTemplateApi = {
  ...recordApi(base),
  ...productApi({
    /** Weekday and time are a lesson's, and '' for anything else. */
    applyTemplate: post(`${base}/apply-template?templateId=<templateId>&weekDay=<weekDay>&startTime=<startTime>`, {
      body: fields,
    }),
    rateTemplate: post(`${base}/rate-template?templateId=<templateId>&rating=<rating>`),
    getTemplatePage: get(`${base}/page`, { query: fields }),
    getTemplatesByType: get(`${base}/type?templateType=<templateType>`),
    getTemplatesByCategory: get(`${base}/category?category=<category>`),
    getPublicTemplates: get(`${base}/public`),
    getPublicTemplatesByCategory: get(`${base}/public-by-category?category=<category>`),
    getSystemTemplates: get(`${base}/system`),
    searchTemplates: get(`${base}/search`, { query: ['keyword'] }),
    searchPublicTemplates: get(`${base}/search-public`, { query: ['keyword'] }),
    getRecommendations: get(`${base}/get-recommendations`),
    getRecommendationsByType: get(`${base}/recommendations-by-type?templateType=<templateType>`),
    getRecommendationsByCategory: get(`${base}/recommendations-by-category?category=<category>`),
    getPopularTemplates: get(`${base}/popular`, { query: ['limit?'] }),
    getStarterTemplates: get(`${base}/starter`),
  }),
}

export default SmartTemplateApi
