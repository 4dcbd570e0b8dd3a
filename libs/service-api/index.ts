export { defineService, getServices, getServicesAccess, ServiceBase } from './service-api';
export { kDefaultProjectModelPriority, kDefaultSidebarToolPriority, ServiceEvents } from './service-api-interfaces';
