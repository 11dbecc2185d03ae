/** What the agenda reads of the field-sales records. */
export interface FieldSalesRecords {
  accounts: { id: string; companyName: string }[];
  sites: { id: string; accountId: string }[];
  visitPlans: { id: string; name: string; visitDate: string | null; createdAt: string }[];
  visitStops: FieldStop[];
}

export interface FieldStop {
  id: string;
  visitPlanId: string;
  siteId: string;
  orderIndex: number;
  /**
   * Null falls back to the visit date of the plan, which may itself come from the first stop that
   * has a day.
   */
  plannedDay: string | null;
  startTime: string | null;
  endTime: string | null;
  status: string;
}
