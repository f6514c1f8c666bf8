/** `number`: a number instead of a text. `mistyped`: any other wrong type. */
export type Fault = 'absent' | 'mistyped' | 'number' | 'huge';

const WRONG: Fault[] = ['absent', 'mistyped', 'number'];

/**
 * Bad values that are accepted on purpose, by the reason. A place is an operation and the path within its value, such
 * as `exams.update value.patch.title`. `*` stands for any text, and `a|b` for either.
 */
const TOLERATED: Record<string, [faults: Fault[], ...places: string[]]> = {
  'a patch names only what changes': [
    ['absent'],
    '* value.patch.*',
    'auth.updateProfile|memberships.updateTier value.name',
    'lessons.setMeetingOverride value.meetingUrlOverride',
    'exams.gradeEssays value.grades.*',
  ],
  'a filter that is left out narrows nothing': [
    ['absent'],
    '*.list|*.listAll|*.listArchived|reports.*|inventory.listProducts|inventory.listSales value.*',
    'inventory.salesSummary|memberships.revenueSummary|lessons.listOverrides value.*',
    'memberships.listEligibleStudents value.search',
    'groups.list*|subscriptions.list|students.search|search.global|attendance.listSessions value',
  ],
  'only what a screen names of what it saw is compared': [
    ['absent'],
    'exams.*|subscriptions.updateStatus value.seen*',
  ],
  'while nothing is chosen, its list is empty': [
    ['absent'],
    'attendance.rosterFor|attendance.listCheckins|groups.teachersForSubject|subjects.listGroupsPublic value',
    'attendance.rosterFor value.*',
    'inventory.listForStudent|memberships.listMembers|bookingCodes.deleteMany value',
    'bookingCodes.createBulk value.codes',
  ],
  'the field is optional, or has a default': [
    ['absent'],
    '* *.note|*.reason|*.branchId|*.method|*.key|*.fileName|*.contentType',
    '* *question*.questionText|*question*.correctAnswer',
    'exams.create|groups.create|questionBanks.create|bookingRequests.create|bookingCodes.create* *Id',
    'bookingCodes.create value.maxUses|value.expiresAt',
    'bookingRequests.create value.paymentMethod',
    'branches.create value.address|value.managerUserId',
    'groups.create value.capacity',
    'groups.sendMeetingLinkNow value.lesson',
    'inventory.createProduct value.price|value.currentStock',
    'inventory.sell value.studentId',
    'memberships.assignTier value.payment',
    'settings.get|formConfig.get|settings.sendSmtpTest value*',
    'students.create value.phone',
    'support.reply value.body',
    'teachers.create value.commission*',
    'users.create value.role',
  ],
  'it is held within its bounds': [
    [...WRONG, 'huge'],
    '* value.limit|value.offset',
    '*.listRecent value',
    'attendance.createSession value.rotationSeconds',
  ],
  'what cannot be read gives way to the default': [
    WRONG,
    '* *.locale|*.marks|*.totalMarks|*.includeArchived|*.withMovedIn|*.withSeats|*.pending|*.payment.*|*.contentType',
    'desktopPush.*|updates.check|students.checkDuplicate *',
  ],
  'what is no list counts as none, and an entry that names no row is passed over': [
    WRONG,
    '* value.teacherIds|value.bankQuestionIds|value.questions|value.patch.tags|*Ids.0|*Ids.1',
    'students.listActiveEnrollments *',
    'memberships.listHeldTiers *',
    'bookingCodes.deleteMany value.0',
  ],
  'a number is read as its digits, or as an instant': [
    ['number'],
    'integrations.*|support.*|search.global|students.search|settings.sendWhatsAppTest *',
    'memberships.* value.name|value.reason',
    '* *.meetingUrlOverride|*.from|*.openAt|*.expiresAt',
  ],
  'the entry’s id is enough, and a tier’s may come bare': [
    WRONG,
    'commissions.listAudit value.*',
    'memberships.listEligibleStudents value',
  ],
  'the record is free in form': [WRONG, 'settings.save|formConfig.save value.changes.*'],
  'without changes, the record is replaced': [['absent'], 'settings.save|formConfig.save value.changes'],
  'the reply itself tells what was refused': [
    [...WRONG, 'huge'],
    'shell.openExternal *',
    'bulkImport.* *.capacity',
  ],
  'an import tells of each row that it refused': [[...WRONG, 'huge'], 'bulkImport.* *'],
};

const patternOf = (place: string) =>
  new RegExp(`^(${place.replaceAll('.', '\\.').replaceAll('*', '\\S*').replace(' ', ') (')})$`);

export const isTolerated = (place: string, fault: Fault) =>
  Object.values(TOLERATED).some(
    ([faults, ...places]) => faults.includes(fault) && places.some(named => patternOf(named).test(place)),
  );
